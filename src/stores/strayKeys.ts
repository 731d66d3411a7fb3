// Keys that somebody has pasted into a field for something else. They must not lie in storage.
import { isSeedText } from '../custody/deviceSeeds';
import { hidePhrases } from '../platform/hidePhrases';
import { isViewKey } from './links';

/** No sentence sets each of twelve words apart by a number, a comma or a line. */
const LISTED_PHRASE = /(?:\b[a-z]{3,8}\b(?! [a-z])\P{L}+){11}[a-z]{3}/iu;

/** A note for the payee may be as long as a phrase, and must not be lost. */
export function isStrayKey(text: string): boolean {
  const key = text.replace(/\W/g, ''); // mails break long lines
  const isHex = /^[0-9a-f]{64}$/i.test(key) || isViewKey(key);
  return isHex || LISTED_PHRASE.test(text) || (isSeedText(text) && hidePhrases(text) !== text);
}
