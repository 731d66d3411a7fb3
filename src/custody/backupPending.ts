// The user has not yet shown that the recovery phrase of a new wallet is written down.
import { announceWallets } from '../connection/walletChanges';
import { getStored, removeStored, setStored, storedKeys } from '../platform/storage';

const KEY = 'backup_pending_';

/** To be called before the wallet's keys are stored: then no phrase is here that nobody will ask for. */
export function setBackupPending(token: string, address: string): void {
  setStored(KEY + token, address);
  announceWallets();
}

/** The new wallet's address. */
export function getBackupPending(token: string): string | undefined {
  return getStored(KEY + token) || undefined;
}

export function clearBackupPending(token: string): void {
  removeStored(KEY + token);
  announceWallets();
}

/** The tokens of all such wallets, also of one that is just being made and in no list yet. */
export const pendingBackups = () => storedKeys(KEY).map((key) => key.slice(KEY.length));

/** Another tab has made a wallet, or seen its phrase written down. Gives the function that ends it. */
export function onPendingBackups(listener: () => void): () => void {
  const otherTab = ({ key }: StorageEvent) => (key === null || key.startsWith(KEY)) && listener();
  window.addEventListener('storage', otherTab);
  return () => window.removeEventListener('storage', otherTab);
}
