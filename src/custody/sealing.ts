// Texts under a PIN or passphrase. The key is derived with PBKDF2 (RFC 8018), the text sealed with AES-256-GCM (NIST SP
// 800-38D), which also notices a wrong secret and any change.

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
  const key = await deriveSealKey(secret, salt);
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text));
  return { saltB64: toBase64(salt), ivB64: toBase64(iv), ciphertextB64: toBase64(new Uint8Array(sealed)) };
}

/** Nothing for a wrong secret and for damaged data alike: they cannot be told apart. */
export async function openSealed(sealed: SealedSecret, secret: string): Promise<string | undefined> {
  try {
    const key = await deriveSealKey(secret, fromBase64(sealed.saltB64));
    const method = { name: 'AES-GCM', iv: fromBase64(sealed.ivB64) };
    const text = await crypto.subtle.decrypt(method, key, fromBase64(sealed.ciphertextB64));
    return new TextDecoder('utf-8', { fatal: true }).decode(text);
  } catch {
    return undefined;
  }
}

async function deriveSealKey(secret: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', new TextEncoder().encode(secret), 'PBKDF2', false, ['deriveKey']);
  const method = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: PBKDF2_ITERATIONS };
  return crypto.subtle.deriveKey(method, material, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}

function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

/** Fails when it is no base64. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (char) => char.charCodeAt(0));
}
