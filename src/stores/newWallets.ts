// How a wallet comes to this device: made here, or brought back from its phrase. Each way either succeeds whole or
// leaves the keys of the device as they were.
import { walletdApi } from '../connection/endpoints';
import { listWallets, removeWallet, upsertWallet } from '../connection/walletRegistry';
import { activeWalletToken, ensureWalletToken, forgetActiveWalletToken } from '../connection/walletTokens';
import {
  clearWalletAccount,
  hasDeviceMnemonic,
  releaseAccountIndex,
  rememberWalletAccount,
  removeDeviceMnemonic,
  setDeviceMnemonic,
  setWalletAccount,
} from '../custody/accounts';
import { clearBackupPending, setBackupPending } from '../custody/backupPending';
import { setBirthday } from '../custody/birthdays';
import { forgetDeviceSeed, getDeviceSeed, isMnemonicSeed, storeDeviceSeed } from '../custody/deviceSeeds';
import { belongsTo, isSame, putKey } from '../custody/keyStorage';
import { accountSeedHex, addressFromSeed, fvkHex, newWalletMnemonic } from '../custody/signer';
import { changeKeys, dropVaultMnemonic, readKeys } from '../custody/vault';
import '../i18n/en/additions';
import '../i18n/en/app-wallet';
import { t } from '../i18n/translate';
import type { Network } from '../ledger/keys';

/** Gives the phrase, to be written down. */
export async function createWalletHere(network: Network): Promise<{ phrase: string; address: string }> {
  if (getDeviceSeed()) throw new Error(t('onboard.errHasKey'));
  const tip = await walletdApi.status().then(
    ({ daa_score }) => daa_score ?? 0,
    () => 0,
  );
  if (!(tip > 0)) throw new Error(t('onboard.connectingWhy'));

  const { mnemonic: phrase, address } = await newWalletMnemonic(network);
  const token = ensureWalletToken();
  // The first phrase of a device is the one that further accounts are made from.
  const isFirst = !hasDeviceMnemonic();
  let isTold = false;
  try {
    // Before the keys: wherever the page may end from here on, the phrase is shown at the next start.
    setBackupPending(token, address);
    if (isFirst) setWalletAccount(token, 0);
    else clearWalletAccount(token);
    if (isFirst && !(await setDeviceMnemonic(phrase))) throw new Error(t('onboard.errStore'));
    const seed = isFirst ? await accountSeedHex(phrase, 0) : phrase;
    if (!(await storeDeviceSeed(seed, token))) throw new Error(t('onboard.errStore'));
    isTold = true;
    await watchSeed({ seed, token, network, birthday: tip });
    return { phrase, address };
  } catch (error) {
    // A phrase that nobody has seen must not stay: accounts would be made from it.
    if (isFirst) removeDeviceMnemonic();
    clearBackupPending(token);
    clearWalletAccount(token);
    // Nor must its wallet be shown, which the service may have taken before the connection broke: nobody could ever
    // spend what is paid to it. So the next request goes under another token.
    if (isTold) {
      removeWallet(token);
      if (activeWalletToken() === token) forgetActiveWalletToken();
    }
    // Last what takes its time: the page may end meanwhile.
    if (isFirst) {
      releaseAccountIndex(0);
      await dropVaultMnemonic();
    }
    await forgetDeviceSeed(token);
    throw error;
  }
}

/** `seed`: a phrase, or an older wallet's key. Whatever key this wallet had belongs to somebody: it is kept aside. */
export async function bringWalletBack(seed: string, birthday: number, network: Network): Promise<void> {
  const token = ensureWalletToken();
  const before = readKeys();
  try {
    if (!(await storeDeviceSeed(seed, token))) throw new Error(t('onboard.errStore'));
    await watchSeed({ seed, token, network, birthday });
  } catch (error) {
    await changeKeys((keys) => {
      if (isSame(keys.get(token) ?? '', seed)) keys.delete(token);
      for (const [name, text] of before) if (belongsTo(token, name)) putKey(keys, name, text);
    }).catch(() => {}); // storage is full, and all of them are still there
    throw error;
  }
  await rememberWalletAccount(token, seed, { keyHex: seed, account: isMnemonicSeed(seed) ? 0 : undefined });
  clearBackupPending(token); // whoever has typed a phrase has it
}

interface Watched {
  seed: string;
  token: string;
  network: Network;
  birthday: number;
}

/** The address is made here. A service that names another one would have strangers paid in the wallet's place. */
async function watchSeed({ seed, token, network, birthday }: Watched): Promise<void> {
  const address = await addressFromSeed(seed, network);
  const isKnown = () => listWallets().some((wallet) => wallet.token === token && wallet.address === address);
  const wasKnown = isKnown();
  try {
    const watched = await walletdApi.watch(await fvkHex(seed), birthday, token);
    if (watched.address !== address) throw new Error(t('serviceTrust.foreignAddress'));
  } catch (error) {
    // Meanwhile a status may have brought the wallet to the screen. Then it is there, and its key must stay.
    if (wasKnown || !isKnown()) throw error;
  }
  // With the whole chain to be scanned, a later birthday of before must not count any more; 0 would say nothing.
  setBirthday(Math.max(1, birthday), address, token);
  upsertWallet(token, address);
}
