// Threads that help with a long scan. They start when there is much to do, and end when there is nothing more: a wallet
// that is up to date costs none.
import { clock } from '../../platform/clock';
import { type ExchangeBoard, exchangeHere, exchangeOn, type KeyExchange, newExchangeBoard } from '../keyExchange';

/** The engine's own thread works as well, so this makes four. */
const THREADS = 3;
/** More keys than a wallet meets while it follows the tip. */
const MANY_KEYS = 200;
const IDLE_MS = 5_000;
const LATEST_START_MS = 10_000;

export interface PoolThread {
  /** Resolves when it serves the board. */
  ready: Promise<void>;
  end: () => void;
}

export interface ExchangePool {
  /** Works on this thread alone as long as no other one is ready. */
  exchange: KeyExchange;
  /** Much is to come: the threads start while the first blocks are on their way. */
  start: () => void;
}

export function exchangePool(startThread: (board: ExchangeBoard) => PoolThread): ExchangePool {
  let threads: PoolThread[] | undefined;
  let together: KeyExchange | undefined;
  let usedAt = 0;

  async function grow(): Promise<void> {
    const board = newExchangeBoard();
    threads = Array.from({ length: THREADS }, () => startThread(board));
    try {
      await Promise.race([Promise.all(threads.map(({ ready }) => ready)), tooLate()]);
      together = exchangeOn(board, THREADS);
      while (clock.pageNow() - usedAt < IDLE_MS) await clock.sleep(IDLE_MS);
      threads.forEach(({ end }) => end());
      threads = undefined;
    } catch {
      // This browser starts no threads: one suffices, and they are not tried again.
      threads?.forEach(({ end }) => end());
    } finally {
      together = undefined;
    }
  }

  function start(): void {
    usedAt = clock.pageNow();
    if (!threads) void grow();
  }

  return {
    start,
    exchange(secret, publicKeys) {
      if (publicKeys.length < MANY_KEYS) return exchangeHere(secret, publicKeys);
      start();
      return (together ?? exchangeHere)(secret, publicKeys);
    },
  };
}

async function tooLate(): Promise<never> {
  await clock.sleep(LATEST_START_MS);
  throw new Error('The threads have not started.');
}
