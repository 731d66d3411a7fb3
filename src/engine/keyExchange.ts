// Key exchanges are four fifths of a scan. They run where the engine runs, or on a pool of threads beside it; the scan
// is the same either way: it asks for the shared secrets of a list of one-time keys and takes them in order.
import type { Bytes } from '../ledger/bytes';
import { exchange } from '../ledger/notes';

export type KeyExchange = (secret: Bytes, publicKeys: readonly Bytes[]) => Iterator<Bytes>;

export function* exchangeHere(secret: Bytes, publicKeys: readonly Bytes[]): Generator<Bytes> {
  for (const publicKey of publicKeys) yield exchange(secret, publicKey);
}

const KEY_BYTES = 32;
const STEP = 8;

// Where the words stand. Every step of keys has a word of its own after these, set when its results are written.
const ROUND = 0;
const COUNT = 1;
const NEXT = 2;
const FINISHED = 3;
const STEPS = 4;

/** What the engine's thread and the pool threads share. */
export interface ExchangeBoard {
  words: Int32Array;
  secret: Uint8Array;
  publicKeys: Uint8Array;
  results: Uint8Array;
}

/** `batch`: how many keys it holds at once. */
export function newExchangeBoard(batch = 4_096): ExchangeBoard {
  const words = (STEPS + Math.ceil(batch / STEP)) * Int32Array.BYTES_PER_ELEMENT;
  const memory = new SharedArrayBuffer(words + KEY_BYTES * (1 + 2 * batch));
  return {
    words: new Int32Array(memory, 0, words / Int32Array.BYTES_PER_ELEMENT),
    secret: new Uint8Array(memory, words, KEY_BYTES),
    publicKeys: new Uint8Array(memory, words + KEY_BYTES, KEY_BYTES * batch),
    results: new Uint8Array(memory, words + KEY_BYTES * (1 + batch), KEY_BYTES * batch),
  };
}

/** What a pool thread does for the rest of its life, once the ledger is ready in it. `ready` tells its maker. */
export function serveExchanges(board: ExchangeBoard, ready: () => void): never {
  const { words } = board;
  let round = Atomics.load(words, ROUND);
  Atomics.add(words, FINISHED, 1);
  ready();
  for (;;) {
    Atomics.wait(words, ROUND, round);
    round = Atomics.load(words, ROUND);
    while (doStep(board));
    Atomics.add(words, FINISHED, 1);
    Atomics.notify(words, FINISHED);
  }
}

/** Exchanges on `threads` pool threads, which must all have reported ready. They begin before the first one is asked for. */
export function exchangeOn(board: ExchangeBoard, threads: number): KeyExchange {
  const batch = board.publicKeys.length / KEY_BYTES;
  return (secret, publicKeys) => {
    const begin = (from: number) => beginBatch(board, threads, secret, publicKeys.slice(from, from + batch));
    begin(0);
    return (function* () {
      for (let place = 0; place < publicKeys.length; place += 1) {
        if (place > 0 && place % batch === 0) begin(place);
        yield resultAt(board, place % batch);
      }
    })();
  };
}

function beginBatch(board: ExchangeBoard, threads: number, secret: Bytes, publicKeys: readonly Bytes[]): void {
  const { words } = board;
  // None may still be busy with the last round: it would read the new keys with the old count.
  for (let done = Atomics.load(words, FINISHED); done < threads; done = Atomics.load(words, FINISHED)) {
    Atomics.wait(words, FINISHED, done);
  }
  board.secret.set(secret);
  publicKeys.forEach((publicKey, place) => board.publicKeys.set(publicKey, place * KEY_BYTES));
  words.fill(0, COUNT);
  words[COUNT] = publicKeys.length;
  Atomics.add(words, ROUND, 1);
  Atomics.notify(words, ROUND);
}

function resultAt(board: ExchangeBoard, place: number): Bytes {
  const { words, results } = board;
  const step = STEPS + Math.floor(place / STEP);
  // The engine's thread helps while steps are left, and waits for the last ones.
  while (Atomics.load(words, step) === 0) if (!doStep(board)) Atomics.wait(words, step, 0);
  return results.slice(place * KEY_BYTES, (place + 1) * KEY_BYTES);
}

/** Does the next step that nobody has taken; false when none is left. */
function doStep({ words, secret, publicKeys, results }: ExchangeBoard): boolean {
  const count = Atomics.load(words, COUNT);
  const step = Atomics.add(words, NEXT, 1);
  const first = step * STEP;
  if (first >= count) return false;
  const ownSecret = secret.slice(); // libsodium takes no shared memory
  for (let place = first; place < Math.min(first + STEP, count); place += 1) {
    const publicKey = publicKeys.slice(place * KEY_BYTES, (place + 1) * KEY_BYTES);
    results.set(exchange(ownSecret, publicKey), place * KEY_BYTES);
  }
  Atomics.store(words, STEPS + step, 1);
  Atomics.notify(words, STEPS + step);
  return true;
}
