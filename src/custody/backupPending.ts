// The user has not yet shown that the recovery phrase of a new wallet is written down.
import { getStored, removeStored, setStored } from '../platform/storage';

const KEY = 'backup_pending_';

export function setBackupPending(token: string, address: string): void {
  setStored(KEY + token, address);
}

/** The new wallet's address. */
export function getBackupPending(token: string): string | undefined {
  return getStored(KEY + token) || undefined;
}

export function clearBackupPending(token: string): void {
  removeStored(KEY + token);
}
