// Accounts of a backup that could not be added when it was restored. Kept until the user closes the notice: adding the
// first of them by hand loads the page again.
import { useSyncExternalStore } from 'react';
import { listOf, storedValue } from '../platform/storedValue';

const unrestored = storedValue<readonly number[]>({
  key: 'wallets_not_restored',
  read: (stored) => listOf(stored).filter((account) => typeof account === 'number'),
});

export function setUnrestoredAccounts(accounts: readonly number[]): void {
  unrestored.set(accounts.length > 0 ? accounts : undefined);
}

export function useUnrestoredAccounts(): readonly number[] {
  return useSyncExternalStore(unrestored.subscribe, unrestored.get);
}
