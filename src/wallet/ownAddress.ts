// Whether an address that the wallet service names is this device's own. Whoever is given one that a service made up pays
// a stranger.
import { cachedStatus, cacheStatus } from '../connection/statusCache';
import { listWallets, upsertWallet } from '../connection/walletRegistry';
import { activeWalletToken } from '../connection/walletTokens';
import { networkOfAddress, resolveKeyForAddress, searchDevice, storeFoundKey } from '../custody/deviceSeeds';
import { belongsTo } from '../custody/keyStorage';
import { addressFromSeed, ensureSigner } from '../custody/signer';
import { AppLocked, appLockShut, hasUnreadKeys, readKeys } from '../custody/vault';
import '../i18n/en/start';
import { friendlyError } from '../i18n/serverErrors';
import { t } from '../i18n/translate';
import type { Network } from '../ledger/keys';
import { addressOfViewKey, loadViewKey } from '../stores/watchOnly';

/**
 * Of a wallet whose keys were never here only the service knows: it is believed. Fails when the keys can't be read now.
 * By default the current wallet is meant.
 */
export async function isOwnAddress(address: string, wallet = activeWalletToken() ?? 'default'): Promise<boolean> {
  if (appLockShut()) throw new AppLocked();
  const keys = keysOf(wallet);
  const viewKey = loadViewKey(wallet);
  if (viewKey && (await addressOfViewKey(viewKey, networkOfAddress(address))) === address) return true;
  if (keys.length === 0 && !hasUnreadKeys(wallet)) return !viewKey;

  await ensureSigner();
  for (const text of keys) {
    const own = await resolveKeyForAddress(text, address).catch(() => undefined); // damaged: the next one may do
    if (!own) continue;
    if (readKeys().get(wallet) !== own.keyHex) await storeFoundKey(own.keyHex, wallet);
    return true;
  }
  if (await searchDevice(address)) return true;
  if (appLockShut()) throw new AppLocked(); // some were out of reach by then
  // Its only key is damaged: nothing but what was known before can be held against the service.
  return keys.length === 0 && address === knownAddress(wallet);
}

/** Why such an address must not be given to payers; "" when it may. */
export async function problemWithAddress(address: string): Promise<string> {
  try {
    return (await isOwnAddress(address)) ? '' : t('serviceTrust.foreignAddress');
  } catch (error) {
    return friendlyError(error); // the keys here could not be read: nothing is known of the address
  }
}

/** A lying service may have left its own address with a wallet, and the wallet's key put aside. Both are set right. */
export async function healAddress(wallet: string): Promise<void> {
  const known = knownAddress(wallet);
  if (!known || (await isOwnAddress(known, wallet))) return;
  const [key] = keysOf(wallet);
  const address = await madeAddress(wallet, networkOfAddress(known));
  if (key) await storeFoundKey(key, wallet);
  const cached = cachedStatus(wallet);
  if (cached) cacheStatus({ ...cached, address }, wallet);
  upsertWallet(wallet, address);
}

/** The current wallet's address, whatever a service says. Undefined where there is no key to make it of. */
export async function addressMadeHere(network: Network): Promise<string | undefined> {
  return madeAddress(activeWalletToken() ?? 'default', network).catch(() => undefined);
}

/** Fails without a key. */
async function madeAddress(wallet: string, network: Network): Promise<string> {
  const [key] = keysOf(wallet);
  return key ? addressFromSeed(key, network) : addressOfViewKey(loadViewKey(wallet), network);
}

const knownAddress = (wallet: string) => listWallets().find(({ token }) => token === wallet)?.address ?? cachedStatus(wallet)?.address;

/** Its own key first, and then those that were put aside for it, the latest first. */
function keysOf(wallet: string): string[] {
  const keys = [...readKeys()].filter(([name]) => belongsTo(wallet, name));
  const putAside = keys.filter(([name]) => name !== wallet).sort(([one], [other]) => (one < other ? 1 : -1));
  return [...keys.filter(([name]) => name === wallet), ...putAside].map(([, key]) => key);
}
