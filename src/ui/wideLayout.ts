import { useSyncExternalStore } from 'react';
import { isDesktop } from '../platform/platformKind';

const query = globalThis.matchMedia?.('(min-width: 56.25rem)');

function subscribe(tell: () => void): () => void {
  query?.addEventListener('change', tell);
  return () => query?.removeEventListener('change', tell);
}

/** Room for more than one column. A desktop window counts as wide however narrow it is drawn. */
export function useWideLayout(): boolean {
  return useSyncExternalStore(subscribe, () => isDesktop() || query?.matches === true);
}
