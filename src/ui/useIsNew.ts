import { useEffect, useState } from 'react';
import { clock } from '../platform/clock';

const DOUBLE_CLICK_MS = 500;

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
