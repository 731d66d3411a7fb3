// Texts under a PIN or passphrase. The key is derived with PBKDF2 (RFC 8018), the text sealed with AES-256-GCM (NIST SP
// 800-38D), which also notices a wrong secret and any change.
import type { Derivation } from './derivation';

/** Makes every guess at a secret cost a fraction of a second. */
const PBKDF2_ITERATIONS = 600_000;

/** All in standard base64. Each sealing has its own IV. */
export interface SealedSecret {
  saltB64: string;
  ivB64: string;
  /** With the 128-bit tag at its end. */
  ciphertextB64: string;
}

type Bytes = Uint8Array<ArrayBuffer>;
/** AES-GCM under one key. Fails for what was sealed under another one, or has changed since. */
type Cipher = (work: 'encrypt' | 'decrypt', iv: Bytes, bytes: Bytes) => Promise<Uint8Array>;

/** By their salts, what was derived from one secret: each takes a moment. Whoever keeps it can open what the secret opens. */
export type Ciphers = Map<string, Promise<Cipher>>;

export const newSalt = () => toBase64(crypto.getRandomValues(new Uint8Array(16)));

export async function sealText(text: string, secret: string, saltB64 = newSalt(), known: Ciphers = new Map()): Promise<SealedSecret> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const cipher = await cipherOf(secret, saltB64, known);
  const sealed = await cipher('encrypt', iv, new TextEncoder().encode(text));
  return { saltB64, ivB64: toBase64(iv), ciphertextB64: toBase64(sealed) };
}

/**
 * Nothing for a wrong secret and for damaged data alike: they cannot be told apart. Fails when this browser can't derive
 * keys at all.
 */
export async function openSealed(sealed: SealedSecret, secret: string, known: Ciphers = new Map()): Promise<string | undefined> {
  const parts = bytesOf(sealed);
  if (!parts) return undefined;
  const cipher = await cipherOf(secret, sealed.saltB64, known);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(await cipher('decrypt', parts.iv, parts.bytes));
  } catch {
    return undefined;
  }
}

function bytesOf(sealed: SealedSecret): { iv: Bytes; bytes: Bytes } | undefined {
  try {
    fromBase64(sealed.saltB64);
    return { iv: fromBase64(sealed.ivB64), bytes: fromBase64(sealed.ciphertextB64) };
  } catch {
    return undefined;
  }
}

function cipherOf(secret: string, saltB64: string, known: Ciphers): Promise<Cipher> {
  const before = known.get(saltB64);
  if (before) return before;
  const derive = globalThis.crypto.subtle ? byBrowser : byScript;
  const cipher = derive({ secret, salt: fromBase64(saltB64), rounds: PBKDF2_ITERATIONS });
  known.set(saltB64, cipher);
  cipher.catch(() => known.delete(saltB64)); // the next one tries again
  return cipher;
}

async function byBrowser({ secret, salt, rounds }: Derivation): Promise<Cipher> {
  const material = await crypto.subtle.importKey('raw', new TextEncoder().encode(secret), 'PBKDF2', false, ['deriveKey']);
  const method = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: rounds };
  const key = await crypto.subtle.deriveKey(method, material, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  return async (work, iv, bytes) => new Uint8Array(await crypto.subtle[work]({ name: 'AES-GCM', iv }, key, bytes));
}

/** For pages that came without https, which have no cryptography of the browser's. The same bytes come out. */
async function byScript(derivation: Derivation): Promise<Cipher> {
  const [{ gcm }, key] = await Promise.all([import('@noble/ciphers/aes.js'), deriveInWorker(derivation)]);
  return async (work, iv, bytes) => gcm(key, iv)[work](bytes);
}

/** It takes a second. */
async function deriveInWorker(derivation: Derivation): Promise<Uint8Array> {
  const worker = new Worker(new URL('./sealing.worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((done, fail) => {
      worker.onmessage = ({ data }: MessageEvent<Uint8Array>) => done(data);
      worker.onerror = () => fail(new Error('Failed to fetch dynamically imported module: what seals keys.'));
      worker.postMessage(derivation);
    });
  } finally {
    worker.terminate();
  }
}

function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

/** Fails when it is no base64. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (char) => char.charCodeAt(0));
}
