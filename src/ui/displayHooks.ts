// Hooks that keep something on screen long enough to be read.
import { useEffect, useRef, useState } from 'react';
import { clock, every } from '../platform/clock';
import { wantsStillness } from './appearance';

const READABLE_MS = 4_000;
/** Less than one sompi. */
const NOTHING = 0.00000001;

/** Stays true for `minMs` at least, however soon `flag` turns false again. */
export function useStickyFlag(flag: boolean, minMs = READABLE_MS): boolean {
  const [held, setHeld] = useState(flag);
  if (flag && !held) setHeld(true);
  // What was on from the start may go at once: nobody has seen it appear.
  const since = useRef<number>(undefined);
  useEffect(() => {
    if (flag) {
      since.current = since.current === undefined ? -Infinity : clock.pageNow();
      return undefined;
    }
    const back = new AbortController();
    const leftMs = (since.current ??= -Infinity) + minMs - clock.pageNow();
    void clock.sleep(Math.max(0, leftMs), back.signal).then(() => back.signal.aborted || setHeld(false));
    return () => back.abort();
  }, [flag, minMs]);
  return flag || held;
}

/** The amount while there is one, and for a while the last one after it. */
export function useHeldAmount(amount: number, minMs = READABLE_MS): { shown: boolean; amount: number } {
  const [last, setLast] = useState(amount);
  const isThere = amount > NOTHING;
  if (isThere && amount !== last) setLast(amount);
  return { shown: useStickyFlag(isThere, minMs), amount: isThere ? amount : last };
}

/** Whole seconds since `flag` turned true. */
export function useElapsedSeconds(flag: boolean): number | undefined {
  const [seconds, setSeconds] = useState<number>();
  useEffect(() => {
    if (!flag) return undefined;
    const start = clock.now();
    const end = new AbortController();
    void every(1_000, () => setSeconds(Math.floor((clock.now() - start) / 1_000)), end.signal);
    return () => {
      end.abort();
      setSeconds(undefined);
    };
  }, [flag]);
  return seconds;
}

const TRAVEL_MS = 600;

/** Travels to a new target, along the same curve as the needle of the scale. */
export function useAnimatedNumber(target: number): number {
  const [shown, setShown] = useState(target);
  const from = useRef(target);
  useEffect(() => {
    const start = from.current;
    from.current = target;
    if (Math.abs(target - start) < 0.1 || wantsStillness()) {
      setShown(target);
      return undefined;
    }
    const startMs = clock.pageNow();
    let frame = requestAnimationFrame(function step() {
      const share = Math.min(1, (clock.pageNow() - startMs) / TRAVEL_MS);
      setShown(start + (target - start) * (1 - (1 - share) ** 3));
      if (share < 1) frame = requestAnimationFrame(step);
    });
    return () => cancelAnimationFrame(frame);
  }, [target]);
  return shown;
}
