// Names that stand for identifiers in the log: the same one for the same value, with no way back.
import { randomHex } from './random';
import { sha256Hex } from './sha256';

let salt = randomHex(16);

/** Keeps pseudonyms the same from one start to the next. */
export function setPseudonymSalt(next: string): void {
  if (next.trim()) salt = next;
}

export function pseudonym(kind: string, value: string): string {
  return sha256Hex(`${salt}:${kind}:${value.trim().toLowerCase()}`).slice(0, 8);
}
