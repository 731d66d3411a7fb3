// Random names.

/** 2n hexadecimal digits that nobody can guess. Fails without a cryptographic source. */
export function secretHex(n: number): string {
  return hexOf(crypto.getRandomValues(new Uint8Array(n)));
}

/** 2n hexadecimal digits that only have to differ: without a cryptographic source they can be guessed. */
export function randomHex(n: number): string {
  try {
    return secretHex(n);
  } catch {
    return hexOf(Uint8Array.from({ length: n }, () => Math.floor(Math.random() * 256)));
  }
}

/** A name that only has to differ. Pages without https have no `randomUUID`. */
export function randomId(): string {
  return typeof crypto.randomUUID === 'function' ? crypto.randomUUID() : randomHex(16);
}

function hexOf(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
