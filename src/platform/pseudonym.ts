// Names that stand for identifiers in the log: the same one for the same value, with no way back.
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { randomHex } from './random';

let salt = randomHex(16);

/** Keeps pseudonyms the same from one start to the next. */
export function setPseudonymSalt(next: string): void {
  if (next.trim()) salt = next;
}

export function pseudonym(kind: string, value: string): string {
  return sha256Hex(`${salt}:${kind}:${value.trim().toLowerCase()}`).slice(0, 8);
}

/** SHA-256 (FIPS 180-4), synchronous, because the log call is. */
export function sha256Hex(value: string | Uint8Array): string {
  return bytesToHex(sha256(typeof value === 'string' ? utf8ToBytes(value) : value));
}
