// A new wallet's phrase must be written down before the wallet opens, however often the page is loaded meanwhile.
import { useEffect, useState } from 'react';
import { activeWalletToken } from '../../connection/walletTokens';
import { getDeviceMnemonic, getWalletAccount } from '../../custody/accounts';
import { clearBackupPending, getBackupPending, setBackupPending } from '../../custody/backupPending';
import { getDeviceSeed, recoverySecretFor } from '../../custody/deviceSeeds';

export interface BackupPrompt {
  seed: string;
  address: string;
}

const currentWallet = () => activeWalletToken() ?? 'default';

function pendingPrompt(): BackupPrompt | undefined {
  const address = getBackupPending(currentWallet());
  const seed = (getWalletAccount(currentWallet()) !== undefined && getDeviceMnemonic()) || getDeviceSeed();
  return address && seed ? { seed, address } : undefined;
}

export function useBackupPrompt() {
  const [prompt, setPrompt] = useState(pendingPrompt);
  const address = prompt?.address;

  useEffect(() => {
    if (!address) return;
    const take = (seed: string) => setPrompt((now) => (now && seed && seed !== now.seed ? { ...now, seed } : now));
    recoverySecretFor(address).then(take, () => {}); // the one that was stored with the wallet stays
  }, [address]);

  return {
    prompt,
    ask: (seed: string, ofAddress: string) => {
      setBackupPending(currentWallet(), ofAddress);
      setPrompt({ seed, address: ofAddress });
    },
    done: () => {
      clearBackupPending(currentWallet());
      setPrompt(undefined);
    },
  };
}
