/**
 * 2n hexadecimal digits, for names that only have to differ: without a cryptographic source they are guessable, so keys
 * and tokens come from elsewhere.
 */
export function randomHex(n: number): string {
  const bytes = new Uint8Array(n);
  try {
    crypto.getRandomValues(bytes);
  } catch {
    bytes.forEach((_, place) => (bytes[place] = Math.floor(Math.random() * 256)));
  }
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
