import { useEffect, useState } from 'react';
import { clock } from '../platform/clock';

/** Its second press may begin half a second after the first, and counts when it ends. */
const DOUBLE_CLICK_MS = 700;

/** For a button that decides: the second press of a double click would confirm what nobody has read. */
export function useIsNew(): boolean {
  const [isNew, setIsNew] = useState(true);
  useEffect(() => {
    const closed = new AbortController();
    void clock.sleep(DOUBLE_CLICK_MS, closed.signal).then(() => closed.signal.aborted || setIsNew(false));
    return () => closed.abort();
  }, []);
  return isNew;
}
