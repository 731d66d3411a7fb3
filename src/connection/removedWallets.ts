// Wallets that were removed here. A status on its way, or another tab, may enter one of them into the registry again;
// it stays hidden until the user brings it back.
import { listOf, storedValue } from '../platform/storedValue';
import { announceWallets } from './walletChanges';

const KEPT = 20;

const removed = storedValue({
  key: 'wallets_removed_v1',
  read: (stored): readonly string[] => listOf(stored).filter((token) => typeof token === 'string'),
});

export const removedWalletTokens = removed.get;

export function hideWallet(token: string): void {
  removed.set([...without(token), token].slice(-KEPT));
  announceWallets();
}

export function reviveWalletToken(token: string): void {
  if (!removed.get().includes(token)) return;
  removed.set(without(token));
  announceWallets();
}

const without = (token: string) => removed.get().filter((one) => one !== token);
