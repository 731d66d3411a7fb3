import { walletdApi } from '../../connection/endpoints';
import { cachedStatus } from '../../connection/statusCache';
import { ensureWalletToken } from '../../connection/walletTokens';
import { ForeignAddressError } from '../../connection/walletdErrors';
import { adoptDeviceMnemonic, clearWalletAccount, rememberWalletAccount } from '../../custody/accounts';
import { earliestBirthday, setBirthday } from '../../custody/birthdays';
import { isSeedText, resolveKeyForAddress, storeDeviceSeed } from '../../custody/deviceSeeds';
import { addressFromSeed, fvkHex } from '../../custody/signer';
import '../../i18n/en/app-wallet';
import '../../i18n/en/start';
import { t } from '../../i18n/translate';
import { birthdayOf, type ScanStart } from './scanStart';

/**
 * Gives the current wallet its key again and has the service watch it. `seed`: a phrase, or an older wallet's key.
 * `start` counts only when this device does not know the wallet's birthday.
 */
export async function reconnectWallet(seed: string, start: ScanStart): Promise<void> {
  if (!isSeedText(seed)) throw new Error(t('recoverWallet.errNotSecret'));
  const walletToken = ensureWalletToken();
  const address = cachedStatus(walletToken)?.address;
  const found = address ? await resolveKeyForAddress(seed, address) : undefined;
  if (address && !found) throw new Error(t('recoverWallet.errWrongSeed'));
  const key = found?.keyHex ?? seed;
  const birthday = earliestBirthday(address) || (await typedBirthday(start, walletToken));

  // It stays whatever the service says next: it is the right one, and lost otherwise.
  if (!(await storeDeviceSeed(key, walletToken))) throw new Error(t('recoverWallet.errStore'));
  const own = address ? [address] : await Promise.all([addressFromSeed(key, 'mainnet'), addressFromSeed(key, 'testnet')]);
  const watched = await walletdApi.watch(await fvkHex(key), birthday, walletToken);
  if (!own.includes(watched.address)) throw new ForeignAddressError();
  setBirthday(birthday, watched.address, walletToken);

  if (found) await rememberWalletAccount(walletToken, seed, found);
  else {
    clearWalletAccount(walletToken);
    await adoptDeviceMnemonic(walletToken, seed).catch(() => {}); // it only matters for further accounts
  }
}

async function typedBirthday(start: ScanStart, walletToken: string): Promise<number> {
  if (!start.date && !start.height) return 0;
  const { daa_score: tip = 0 } = await walletdApi.status(walletToken);
  return birthdayOf(start, tip);
}
