// SHA-256 in script: the log names things at once and can't wait for the platform's own. Not for keys.

const PRIMES = Array.from({ length: 312 }, (_, number) => number).filter(isPrime);
/** The first 32 bits behind the point. */
const bitsOf = (root: number) => ((root % 1) * 2 ** 32) | 0;
const START = PRIMES.slice(0, 8).map((prime) => bitsOf(Math.sqrt(prime)));
const ROUNDS = PRIMES.map((prime) => bitsOf(Math.cbrt(prime)));

function isPrime(number: number): boolean {
  for (let divisor = 2; divisor * divisor <= number; divisor += 1) if (number % divisor === 0) return false;
  return number > 1;
}

/** FIPS 180-4, section 6.2. */
export function sha256Hex(value: string | Uint8Array): string {
  const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value;
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  view.setBigUint64(padded.length - 8, BigInt(bytes.length) * 8n);

  const hash = [...START];
  const words = new Int32Array(64);
  for (let at = 0; at < padded.length; at += 64) {
    for (let place = 0; place < 64; place += 1) {
      words[place] =
        place < 16
          ? view.getInt32(at + 4 * place)
          : small(words[place - 2]!, 17, 19, 10) + words[place - 7]! + small(words[place - 15]!, 7, 18, 3) + words[place - 16]!;
    }
    let [a, b, c, d, e, f, g, h] = hash as [number, number, number, number, number, number, number, number];
    for (let round = 0; round < 64; round += 1) {
      const one = h + large(e, 6, 11, 25) + ((e & f) ^ (~e & g)) + ROUNDS[round]! + words[round]!;
      const two = large(a, 2, 13, 22) + ((a & b) ^ (a & c) ^ (b & c));
      [h, g, f, e, d, c, b, a] = [g, f, e, (d + one) | 0, c, b, a, (one + two) | 0];
    }
    [a, b, c, d, e, f, g, h].forEach((word, place) => (hash[place] = (hash[place]! + word) | 0));
  }
  return hash.map((word) => (word >>> 0).toString(16).padStart(8, '0')).join('');
}

const turned = (word: number, by: number) => (word >>> by) | (word << (32 - by));
const large = (word: number, one: number, two: number, three: number) => turned(word, one) ^ turned(word, two) ^ turned(word, three);
const small = (word: number, one: number, two: number, shift: number) => turned(word, one) ^ turned(word, two) ^ (word >>> shift);
