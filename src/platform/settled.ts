import { clock } from './clock';

const LONGEST_WAIT_MS = 10_000;

/** When all of it has ended, one way or the other. What hangs must not keep the user from going on. */
export async function settled(works: readonly Promise<unknown>[]): Promise<void> {
  const ended = new AbortController();
  await Promise.race([Promise.allSettled(works), clock.sleep(LONGEST_WAIT_MS, ended.signal)]);
  ended.abort();
}

/** Ends with the signal's reason as soon as that aborts. The work may go on, and nobody hears of it. */
export async function unlessAborted<Result>(work: Promise<Result>, signal: AbortSignal | undefined): Promise<Result> {
  if (!signal) return work;
  const heard = new AbortController();
  const aborted = new Promise<never>((_, reject) => {
    const fail = () => reject(signal.reason as Error);
    if (signal.aborted) fail();
    else signal.addEventListener('abort', fail, { signal: heard.signal });
  });
  return Promise.race([work, aborted]).finally(() => heard.abort());
}
