// Keys that somebody has pasted into a field for something else. They must not lie in storage.
import { hidePhrases } from '../platform/hidePhrases';
import { isViewKey } from './links';

/**
 * Between its words stand only blanks, or always more than that: a number, a comma, a line. In sentences it is now the one
 * and now the other: a note for the payee may be as long as a phrase, and must not be lost.
 */
const TWELVE_WORDS = /(?:\b[a-z]{3,8}\s+){11}[a-z]{3}|(?:\b[a-z]{3,8}\b(?! [a-z])\P{L}+){11}[a-z]{3}/iu;

export function isStrayKey(text: string): boolean {
  const key = text.replace(/\W/g, ''); // mails break long lines
  return /^[0-9a-f]{64}$/i.test(key) || isViewKey(key) || (TWELVE_WORDS.test(text) && hidePhrases(text) !== text);
}
