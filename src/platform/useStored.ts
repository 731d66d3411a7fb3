// What a screen shows of the settings on this device.
import { useSyncExternalStore } from 'react';
import { onStoredChange } from './storage';

/** Drawn again when it changes, in any tab. `read` gives the same value until then: a plain one, or a `StoredValue`'s. */
export function useStored<Value>(read: () => Value): Value {
  return useSyncExternalStore(onStoredChange, read);
}
