import { mirrorText } from '../../i18n/mirror';
import { currentLanguage } from '../../i18n/translate';

/** A text of the kit page, longer where the language is. */
export function k(text: string): string {
  return currentLanguage() === 'mirror' ? mirrorText(text) : text;
}
