// Whether connection forms show the field for a bearer token, which few services want.
import { useSyncExternalStore } from 'react';
import { storedValue } from '../platform/storedValue';

const shown = storedValue({
  key: 'show_access_token_field',
  read: (stored) => stored === 1,
  write: (on) => (on ? '1' : undefined),
});

export const accessTokenFieldShown = shown.get;
export const useAccessTokenFieldShown = () => useSyncExternalStore(shown.subscribe, shown.get);

export function setAccessTokenFieldShown(on: boolean): void {
  shown.set(on);
}
