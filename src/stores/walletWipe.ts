// Everything that this device keeps of a wallet, and how it goes.
import { cachedStatus } from '../connection/statusCache';
import { everyKnownWallet, listWallets } from '../connection/walletRegistry';
import { activeWalletToken, forgetActiveWalletToken } from '../connection/walletTokens';
import { rootSeed } from '../custody/deviceSeeds';
import { hasUnreadKeys, readKeys } from '../custody/vault';
import { phonePlugin } from '../platform/phoneShell';
import { platformKind } from '../platform/platformKind';
import { settled } from '../platform/settled';
import { removeStored, storedKeys } from '../platform/storage';
import { forgetInDatabases } from './forgetters';
import { clearSession } from './links';
import { forgetOpenPaymentsOf } from './openPayments';
import { forgetPayListOf } from './payList';
import { forgetScanReceipt } from './scanReceipt';
import { forgetSendDraftOf } from './sendDraft';
import { forgetSentDms } from './sentDms';
import { forgetUnknownSubmitsOf } from './unknownSubmits';

/** Each of these, followed by the wallet's token, holds something of that wallet. */
export const WIPE_PREFIXES = [
  'status_cache_',
  'device_seed_',
  'contacts_',
  'local_txs_',
  'last_known_',
  'birthday_',
  'seed_unsealed_',
  'app_lock_v1_',
  'wallet_account_',
  'backup_pending_',
  'watch_fvk_',
  'local_receipts_',
  'last_final_balance_',
  'maintenance_last_run_',
  'vesh_tx_labels_v1_',
  'contacts_removed_',
  'vesh_chat_profile_v1_',
] as const;

/**
 * Removes all that is known of a wallet; without a token, of the one in use. Never fails. To be awaited before the page
 * is left: databases and the keychain take their time. `knownSeed`: when its keys have gone already.
 */
export async function wipeWalletState(given?: string, knownSeed?: string): Promise<void> {
  const active = activeWalletToken() ?? 'default';
  const token = given || active;
  const seed = knownSeed ?? rootSeed(token).catch(() => ''); // without the signer nobody can tell
  const address = walletAddressOf(token);
  const copies = address ? listWallets().filter((other) => other.address === address && other.token !== token) : [];
  const isLast = address !== '' && copies.length === 0;
  // A view-only copy neither chats nor is read in this browser.
  const isLastWithKey = !copies.some((other) => readKeys().has(other.token) || hasUnreadKeys(other.token));

  const keys = [
    ...WIPE_PREFIXES.map((prefix) => prefix + token),
    ...storedKeys().filter((key) => isKeyOfToken(key, token) || (isLast && isKeyOfAddress(key, address))),
  ];
  keys.forEach(removeStored);
  if (isLast) {
    forgetScanReceipt(address);
    forgetOpenPaymentsOf(address);
  }
  forgetSendDraftOf(token);
  // Some call a wallet without a token "".
  for (const name of token === 'default' ? [token, ''] : [token]) {
    forgetPayListOf(name);
    forgetSentDms(name);
    forgetUnknownSubmitsOf(name);
  }
  if (token === active) leaveActiveWallet();

  const inDatabases = async () => Promise.allSettled(forgetInDatabases({ token, address, seed: await seed }));
  await settled([forgetInKeychain(keys), ...(isLastWithKey ? [inDatabases()] : [])]);
}

function isKeyOfToken(key: string, token: string): boolean {
  return (
    key.startsWith(`device_seed_stray_${token}_`) ||
    (key.startsWith('timing_') && key.endsWith(`_${token}`)) ||
    key.startsWith('qr_') || // of every wallet: they are drawn again when wanted
    /^vesh_chat_(nickname|veshaddr|bio)_v1$/.test(key) // of the one that chatted last: each has its own profile
  );
}

/** The wallet in this browser keeps its things by address, some with more behind it. */
function isKeyOfAddress(key: string, address: string): boolean {
  return key === `birthday_addr_${address}` || (key.startsWith('browser_') && `${key}:`.includes(`:${address}:`));
}

function leaveActiveWallet(): void {
  forgetActiveWalletToken();
  clearSession();
}

/** On iOS the keychain holds copies, which would come back at the next start. */
export async function forgetInKeychain(keys: readonly string[]): Promise<void> {
  if (platformKind() !== 'ios') return;
  const keychain = phonePlugin('SecureStore');
  await Promise.all(keys.map((key) => keychain.remove({ key }).catch(() => keychain.remove({ key }))));
}

export function walletAddressOf(token: string): string {
  const known = everyKnownWallet().find((wallet) => wallet.token === token);
  return cachedStatus(token)?.address ?? known?.address ?? '';
}
