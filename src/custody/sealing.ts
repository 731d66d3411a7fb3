// Texts under a PIN or passphrase. The key is derived with PBKDF2 (RFC 8018), the text sealed with AES-256-GCM (NIST SP
// 800-38D), which also notices a wrong secret and any change.
import type { SealingWork } from './sealingByScript';

/** Makes every guess at a secret cost a fraction of a second. */
const PBKDF2_ITERATIONS = 600_000;

/** All in standard base64. Each sealing has its own salt and IV. */
export interface SealedSecret {
  saltB64: string;
  ivB64: string;
  /** With the 128-bit tag at its end. */
  ciphertextB64: string;
}

export async function sealText(text: string, secret: string): Promise<SealedSecret> {
  const salt = crypto.getRandomValues(new Uint8Array(16));
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const sealed = await seal({ opens: false, secret, salt, iv, bytes: new TextEncoder().encode(text), rounds: PBKDF2_ITERATIONS });
  return { saltB64: toBase64(salt), ivB64: toBase64(iv), ciphertextB64: toBase64(sealed!) };
}

/**
 * Nothing for a wrong secret and for damaged data alike: they cannot be told apart. Fails when this browser can't derive
 * keys at all.
 */
export async function openSealed(sealed: SealedSecret, secret: string): Promise<string | undefined> {
  try {
    const [salt, iv, bytes] = [fromBase64(sealed.saltB64), fromBase64(sealed.ivB64), fromBase64(sealed.ciphertextB64)];
    const opened = await seal({ opens: true, secret, salt, iv, bytes, rounds: PBKDF2_ITERATIONS });
    return opened && new TextDecoder('utf-8', { fatal: true }).decode(opened);
  } catch (error) {
    if (error instanceof CannotSeal) throw error;
    return undefined;
  }
}

class CannotSeal extends Error {
  override readonly name = 'CannotSeal';
}

/** Seals or opens. Pages that came without https have no cryptography of the browser's: a worker does it there. */
function seal(work: SealingWork): Promise<Uint8Array | undefined> {
  return globalThis.crypto.subtle ? byBrowser(work) : inWorker(work);
}

async function byBrowser({ opens, secret, salt, iv, bytes, rounds }: SealingWork): Promise<Uint8Array> {
  const material = await crypto.subtle.importKey('raw', new TextEncoder().encode(secret), 'PBKDF2', false, ['deriveKey']);
  const method = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: rounds };
  const key = await crypto.subtle.deriveKey(method, material, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  return new Uint8Array(await crypto.subtle[opens ? 'decrypt' : 'encrypt']({ name: 'AES-GCM', iv }, key, bytes));
}

/** It takes a second. */
async function inWorker(work: SealingWork): Promise<Uint8Array | undefined> {
  const worker = new Worker(new URL('./sealing.worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((done, fail) => {
      worker.onmessage = ({ data }: MessageEvent<Uint8Array | undefined>) => done(data);
      worker.onerror = () => fail(new CannotSeal('Failed to fetch dynamically imported module: what seals keys.'));
      worker.postMessage(work);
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
