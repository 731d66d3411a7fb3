// Which wallet a token stands for, when no wallet service tells: its viewing key and its address.
import { listWallets } from '../../connection/walletRegistry';
import { findSeedForAddress, resolveKeyForAddress } from '../../custody/deviceSeeds';
import { addressFromSeed, fvkHex } from '../../custody/signer';
import { hasUnreadKeys, readKeys } from '../../custody/vault';
import '../../i18n/en/start';
import { t } from '../../i18n/translate';
import { addressOfViewKey, loadViewKey } from '../../stores/watchOnly';

export interface ViewedWallet {
  fvkHex: string;
  address: string;
}

/** They outlast the app lock, so that the scan goes on behind it. */
const known = new Map<string, ViewedWallet>();

/** A wallet that was made, or brought back, under this token. */
export async function fileViewingKey(walletToken: string, text: string): Promise<ViewedWallet> {
  const key = text.trim().toLowerCase();
  const wallet = { fvkHex: key, address: await addressOfViewKey(key, 'mainnet') };
  known.set(walletToken, wallet);
  return wallet;
}

/** "locked": there is one, but its key can't be read now. Fails for a wallet that can only be watched. */
export async function walletOf(walletToken: string): Promise<ViewedWallet | 'locked' | undefined> {
  const listed = listWallets().find(({ token }) => token === walletToken)?.address;
  const filed = known.get(walletToken);
  if (filed && (!listed || filed.address === listed)) return filed;
  if (!listed) return undefined; // not made yet
  const own = readKeys().get(walletToken);
  const key = (own && (await resolveKeyForAddress(own, listed))?.keyHex) || (await findSeedForAddress(listed, walletToken)) || own;
  if (key) {
    const wallet = { fvkHex: await fvkHex(key), address: await addressFromSeed(key, 'mainnet') };
    known.set(walletToken, wallet);
    return wallet;
  }
  if (loadViewKey(walletToken)) throw new Error(t('browserEngine.notInBrowser'));
  return hasUnreadKeys() ? 'locked' : undefined;
}
