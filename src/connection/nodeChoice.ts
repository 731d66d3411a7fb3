// Whether this device has ever been told how to connect. The first run asks, once.
import { getStored, setStored } from '../platform/storage';

const KEY = 'node_choice_made';

export function nodeChoicePending(): boolean {
  return getStored(KEY) === undefined;
}

export function markNodeChoiceMade(): void {
  setStored(KEY, '1');
}
