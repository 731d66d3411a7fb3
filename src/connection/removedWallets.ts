// Wallets that were removed here. Whatever a status on its way or another tab says of one, it stays hidden until the user
// brings it back.
import { sha256Hex } from '../platform/sha256';
import { listOf, storedValue } from '../platform/storedValue';
import { announceWallets } from './walletChanges';

const KEPT = 20;

/** Not the tokens: whoever finds the device could go on reading the wallets with them. */
const removed = storedValue({
  key: 'wallets_removed_v1',
  read(stored): readonly string[] {
    const entries = listOf(stored).filter((entry) => typeof entry === 'string');
    // Earlier versions kept tokens, and a tab of one may still do so.
    if (!entries.every(isHash)) queueMicrotask(() => removed.set(removed.get()));
    return entries.map((entry) => (isHash(entry) ? entry : sha256Hex(entry)));
  },
});

const isHash = (entry: string) => /^[0-9a-f]{64}$/.test(entry);

/** Changes with each wallet that is removed or brought back. */
export const removedWallets = removed.get;

export const isRemovedWallet = (token: string) => removed.get().length > 0 && removed.get().includes(sha256Hex(token));

export function hideWallet(token: string): void {
  removed.set([...without(token), sha256Hex(token)].slice(-KEPT));
  announceWallets();
}

export function reviveWalletToken(token: string): void {
  if (!isRemovedWallet(token)) return;
  removed.set(without(token));
  announceWallets();
}

const without = (token: string) => removed.get().filter((one) => one !== sha256Hex(token));
