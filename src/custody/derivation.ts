// What derives keys where the browser's own cryptography is missing. The same bytes come out.
import { pbkdf2 } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';

export interface Derivation {
  secret: string;
  salt: Uint8Array<ArrayBuffer>;
  rounds: number;
}

export function deriveByScript({ secret, salt, rounds }: Derivation): Uint8Array {
  return pbkdf2(sha256, secret, salt, { c: rounds, dkLen: 32 });
}
