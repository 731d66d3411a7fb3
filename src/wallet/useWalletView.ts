import { useEffect, useState, useSyncExternalStore } from 'react';
import type { TellReceived } from './statusChores';
import { StatusLoop, type WalletView } from './statusLoop';

/** The active wallet as its service sees it, for as long as the calling screen stands. */
export function useWalletView(tellReceived: TellReceived): { view: WalletView; loop: StatusLoop } {
  const [loop] = useState(() => new StatusLoop(tellReceived));
  useEffect(() => {
    const end = new AbortController();
    loop.start(end.signal);
    return () => end.abort();
  }, [loop]);
  return { view: useSyncExternalStore(loop.subscribe, loop.view), loop };
}
