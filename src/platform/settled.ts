import { clock } from './clock';

const LONGEST_WAIT_MS = 10_000;

/** When all of it has ended, one way or the other. What hangs must not keep the user from going on. */
export async function settled(works: readonly Promise<unknown>[]): Promise<void> {
  const ended = new AbortController();
  await Promise.race([Promise.allSettled(works), clock.sleep(LONGEST_WAIT_MS, ended.signal)]);
  ended.abort();
}
