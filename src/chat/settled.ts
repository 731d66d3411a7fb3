import { useLayoutEffect } from 'react';
import { clock } from '../platform/clock';

const SETTLE_MS = 350;

/** The end of the press that opened a sheet, or the second half of a double tap, presses nothing in it. */
export function useSettled(): void {
  useLayoutEffect(() => {
    const { style } = document.body;
    const gone = new AbortController();
    const settle = () => (style.pointerEvents = '');
    style.pointerEvents = 'none';
    void clock.sleep(SETTLE_MS, gone.signal).then(() => gone.signal.aborted || settle());
    return () => {
      gone.abort();
      settle();
    };
  }, []);
}
