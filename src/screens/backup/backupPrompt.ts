// A new wallet's phrase must be written down before the wallet opens, in whatever tab, however often the page is loaded
// meanwhile.
import { useEffect, useState, useSyncExternalStore } from 'react';
import { onWalletsChange } from '../../connection/walletChanges';
import { listWallets } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import { getDeviceMnemonic, getWalletAccount } from '../../custody/accounts';
import { clearBackupPending, getBackupPending, onPendingBackups } from '../../custody/backupPending';
import { getDeviceSeed, recoverySecretFor, resolveKeyForAddress } from '../../custody/deviceSeeds';
import '../../i18n/en/start';
import { t } from '../../i18n/translate';
import { mendCreations } from '../../stores/newWallets';

export interface BackupPrompt {
  seed: string;
  address: string;
}

const currentWallet = () => activeWalletToken() ?? 'default';

/** Of the current wallet, once it is made. */
function unwritten(): string | undefined {
  const address = getBackupPending(currentWallet());
  return address && listWallets().some((wallet) => wallet.token === currentWallet() && wallet.address) ? address : undefined;
}

const storedSecret = () => (getWalletAccount(currentWallet()) !== undefined && getDeviceMnemonic()) || getDeviceSeed();

function subscribe(listener: () => void): () => void {
  const ends = [onWalletsChange(listener), onPendingBackups(listener)];
  return () => ends.forEach((end) => end());
}

/** `isMissing`: the service knows of no wallet. */
export function useBackupPrompt(isMissing: boolean) {
  const address = useSyncExternalStore(subscribe, unwritten);
  /** The one that was stored with the wallet stands until it is known better. */
  const [better, setBetter] = useState<BackupPrompt>();
  useEffect(() => void mendCreations(), [isMissing]);
  useEffect(() => {
    if (address) recoverySecretFor(address).then((seed) => setBetter({ seed, address }), () => {});
  }, [address]);

  const seed = address && (better?.address === address ? better.seed : storedSecret());
  return {
    prompt: address && seed ? { seed, address } : undefined,
    /** Fails when the words are those of another wallet, however that came about. */
    async done(): Promise<void> {
      if (address && seed && !(await resolveKeyForAddress(seed, address))) throw new Error(t('recoverWallet.errWrongSeed'));
      clearBackupPending(currentWallet());
      setBetter(undefined);
    },
  };
}
