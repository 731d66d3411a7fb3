// From where on a wallet is read that comes back to this device.
import '../i18n/en/app-wallet';
import { currentLanguage, t } from '../i18n/translate';
import { languageTag } from '../i18n/languages';
import { birthdayFromDate, clampSuggestion } from '../wallet/birthdays';

/** As typed. */
export interface ScanStart {
  /** Year-month-day. */
  date: string;
  /** Digits; wins over the date. */
  height: string;
}

/** A DAA score; 0 for the whole chain. Fails above the tip: nothing would be found, as if the wallet were empty. */
export function birthdayOf({ date, height }: ScanStart, tip: number): number {
  if (clampSuggestion(height, tip)) {
    throw new Error(t('onboard.birthdayAhead', { tip: tip.toLocaleString(languageTag(currentLanguage())) }));
  }
  return height ? Number(height) : birthdayFromDate(date, tip);
}
