// The only way to tell the time and to wait. Tests put another clock in place.

export interface Clock {
  /** Wall-clock time in milliseconds. */
  now(): number;
  /** Milliseconds since the page started; never jumps. */
  pageNow(): number;
  /** Resolves after that time, or as soon as the signal aborts. */
  sleep(ms: number, signal?: AbortSignal): Promise<void>;
}

const systemClock: Clock = {
  now: () => Date.now(),
  pageNow: () => performance.now(),
  sleep: (ms, signal) =>
    new Promise((resolve) => {
      if (signal?.aborted) return resolve();
      const wake = () => {
        clearTimeout(timer);
        signal?.removeEventListener('abort', wake);
        resolve();
      };
      const timer = setTimeout(wake, ms);
      signal?.addEventListener('abort', wake);
    }),
};

let current = systemClock;

export const clock: Clock = {
  now: () => current.now(),
  pageNow: () => current.pageNow(),
  sleep: (ms, signal) => current.sleep(ms, signal),
};

/** For tests: everything waits by `other` from now on, or by the system's clock again. */
export function replaceClock(other: Clock = systemClock): void {
  current = other;
}

/** Works at once, and again `pauseMs` after each end, until the signal aborts. */
export async function every(pauseMs: number, work: () => unknown, signal: AbortSignal): Promise<void> {
  while (!signal.aborted) {
    await work();
    await clock.sleep(pauseMs, signal);
  }
}

/** How old a wall-clock time stamp is. One from a clock that ran ahead, or none at all, is older than anything. */
export function ageMs(timestamp: number, now = clock.now()): number {
  const toleratedMs = 1_000;
  if (!Number.isFinite(timestamp) || timestamp <= 0 || timestamp > now + toleratedMs) return Infinity;
  return Math.max(0, now - timestamp);
}
