// What seals and opens texts where the browser's own cryptography is missing. The same bytes come out.
import { gcm } from '@noble/ciphers/aes.js';
import { pbkdf2 } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';

export interface SealingWork {
  opens: boolean;
  secret: string;
  salt: Uint8Array<ArrayBuffer>;
  iv: Uint8Array<ArrayBuffer>;
  bytes: Uint8Array<ArrayBuffer>;
  /** Of the key derivation. */
  rounds: number;
}

/** Nothing when it does not open. */
export function sealByScript({ opens, secret, salt, iv, bytes, rounds }: SealingWork): Uint8Array | undefined {
  const cipher = gcm(pbkdf2(sha256, secret, salt, { c: rounds, dkLen: 32 }), iv);
  if (!opens) return cipher.encrypt(bytes);
  try {
    return cipher.decrypt(bytes);
  } catch {
    return undefined;
  }
}
