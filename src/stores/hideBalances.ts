// Whether amounts are hidden from people who look over the user's shoulder: one switch for every wallet and tab.
import { useSyncExternalStore } from 'react';
import { storedValue } from '../platform/storedValue';

/** Stands in place of every amount. */
export const BALANCE_MASK = '••••••';

const hidden = storedValue({
  key: 'hide_balances',
  read: (stored) => stored === 1,
  write: (on) => (on ? '1' : undefined),
});

export const balancesHidden = hidden.get;
export const onBalancesHiddenChange = hidden.subscribe;

export function setBalancesHidden(on: boolean): void {
  hidden.set(on);
}

export function toggleHideBalances(): void {
  hidden.set(!hidden.get());
}

export function useHideBalances(): boolean {
  return useSyncExternalStore(onBalancesHiddenChange, balancesHidden);
}
