// How a wallet comes to this device: made here, or brought back from its phrase. Each way either succeeds whole or
// leaves the device as it was.
import { walletdApi } from '../connection/endpoints';
import { ensureWalletToken } from '../connection/walletTokens';
import {
  adoptDeviceMnemonic,
  clearWalletAccount,
  hasDeviceMnemonic,
  releaseAccountIndex,
  removeDeviceMnemonic,
  setDeviceMnemonic,
  setWalletAccount,
} from '../custody/accounts';
import { setBirthday } from '../custody/birthdays';
import { forgetDeviceSeed, getDeviceSeed, parkStraySeed, storeDeviceSeed } from '../custody/deviceSeeds';
import { accountSeedHex, addressFromSeed, fvkHex, newWalletMnemonic } from '../custody/signer';
import { dropVaultMnemonic } from '../custody/vault';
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

  const { mnemonic: phrase } = await newWalletMnemonic(network);
  const token = ensureWalletToken();
  // The first phrase of a device is the one that further accounts are made from.
  const isFirst = !hasDeviceMnemonic();
  try {
    if (isFirst && !(await setDeviceMnemonic(phrase))) throw new Error(t('onboard.errStore'));
    if (isFirst) setWalletAccount(token, 0);
    else clearWalletAccount(token);
    const seed = isFirst ? await accountSeedHex(phrase, 0) : phrase;
    if (!(await storeDeviceSeed(seed, token))) throw new Error(t('onboard.errStore'));
    return { phrase, address: await watchSeed(seed, network, tip) };
  } catch (error) {
    // A phrase that nobody has seen must not stay: accounts would be made from it.
    clearWalletAccount(token);
    await forgetDeviceSeed(token);
    if (isFirst) {
      releaseAccountIndex(0);
      removeDeviceMnemonic();
      await dropVaultMnemonic();
    }
    throw error;
  }
}

/** `seed`: a phrase, or an older wallet's key. */
export async function bringWalletBack(seed: string, birthday: number, network: Network): Promise<void> {
  const token = ensureWalletToken();
  const before = getDeviceSeed();
  // Whatever this wallet held belongs to somebody: it is kept aside.
  if (before && before.trim() !== seed && !(await parkStraySeed(token, before))) throw new Error(t('onboard.errStore'));
  try {
    if (!(await storeDeviceSeed(seed, token))) throw new Error(t('onboard.errStore'));
    await watchSeed(seed, network, birthday);
  } catch (error) {
    await forgetDeviceSeed(token);
    if (before) await storeDeviceSeed(before, token);
    throw error;
  }
  clearWalletAccount(token);
  await adoptDeviceMnemonic(token, seed).catch(() => {}); // it only matters for further accounts
}

/** The address is made here. A service that names another one would have strangers paid in the wallet's place. */
async function watchSeed(seed: string, network: Network, birthday: number): Promise<string> {
  const address = await addressFromSeed(seed, network);
  const watched = await walletdApi.watch(await fvkHex(seed), birthday);
  if (watched.address !== address) throw new Error(t('serviceTrust.foreignAddress'));
  setBirthday(birthday, address);
  return address;
}
