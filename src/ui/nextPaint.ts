import { clock } from '../platform/clock';

/** Hidden pages draw no frames. */
const LONGEST_WAIT_MS = 1_500;

/** Milliseconds until what was just changed can be seen; undefined when that does not happen. */
export async function nextPaint(): Promise<number | undefined> {
  const start = clock.pageNow();
  const ended = new AbortController();
  // The first frame draws it, the second one comes when it has been drawn.
  const painted = new Promise<number>((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve(clock.pageNow() - start)));
  });
  const paintMs = await Promise.race([painted, clock.sleep(LONGEST_WAIT_MS, ended.signal)]);
  ended.abort();
  return paintMs ?? undefined;
}
