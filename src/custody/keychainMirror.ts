// iOS may throw web storage away, and every key with it. So what matters is copied to the phone's keychain, and copied
// back at the next start. Everywhere else this does nothing.
import { phonePlugin } from '../platform/phoneShell';
import { platformKind } from '../platform/platformKind';
import { settled } from '../platform/settled';

const PREFIXES = ['device_seed_', 'app_lock_v1_', 'seed_unsealed_', 'wallet_account_', 'backup_pending_', 'watch_fvk_', 'contacts_'];
const KEYS = [
  'device_mnemonic',
  'app_lock_v2',
  'app_lock_kept_v1',
  'mnemonic_unsealed',
  'wallets_v1',
  'account_high_water',
  // Without it the wallets would be back, but a new empty one in use.
  'wallet_token',
  'wallets_unused_v1',
];

const isMirrored = (key: string) => KEYS.includes(key) || PREFIXES.some((prefix) => key.startsWith(prefix));

let mirroring = false;

/** From now on every change of web storage is made in the keychain too. */
export function mirrorToKeychain(): void {
  if (platformKind() !== 'ios' || mirroring) return;
  mirroring = true;
  const keychain = phonePlugin('SecureStore');
  // On the prototype: some browsers take a function assigned to `localStorage` itself for an item to store.
  // oxlint-disable-next-line typescript/unbound-method -- called with the storage in question below
  const { setItem, removeItem } = Storage.prototype;

  Storage.prototype.setItem = function (key, value) {
    // First: what it refuses counts as not stored, and must not come back from the keychain at the next start.
    setItem.call(this, key, value);
    if (this === localStorage && isMirrored(key)) follow(keychain.set({ key, value: String(value) }));
  };
  Storage.prototype.removeItem = function (key) {
    try {
      removeItem.call(this, key);
    } finally {
      // Tried twice: what stays in the keychain comes back at the next start.
      const remove = () => keychain.remove({ key });
      if (this === localStorage && isMirrored(key)) follow(remove().catch(remove));
    }
  };
}

const underWay = new Set<Promise<void>>();

function follow(change: Promise<unknown>): void {
  const followed = change.then(
    () => {},
    () => {}, // web storage is the record, and the next start copies all of it again
  );
  underWay.add(followed);
  void followed.then(() => underWay.delete(followed));
}

/** The keychain has followed every change. To be awaited before the page is loaded again. */
export async function keychainSettled(): Promise<void> {
  if (underWay.size > 0) await settled([...underWay]);
}

/** Copies back what web storage has lost. Gives the names, without the wallets' tokens. */
export async function restoreFromKeychain(): Promise<string[]> {
  const restored: string[] = [];
  if (platformKind() !== 'ios') return restored;
  const keychain = phonePlugin('SecureStore');
  try {
    for (const key of (await keychain.keys()).keys) {
      if (localStorage.getItem(key) !== null) continue;
      const { value } = await keychain.get({ key });
      if (!value) continue;
      localStorage.setItem(key, value);
      restored.push(maskStorageKey(key));
    }
  } catch {
    // What has come back so far is better than nothing.
  }
  return restored;
}

/** Gives how many keys were copied. */
export async function mirrorAllToKeychain(): Promise<number> {
  if (platformKind() !== 'ios') return 0;
  const keychain = phonePlugin('SecureStore');
  let copied = 0;
  for (const key of Object.keys(localStorage).filter(isMirrored)) {
    const value = localStorage.getItem(key);
    if (!value) continue;
    try {
      await keychain.set({ key, value });
      copied += 1;
    } catch {
      // The next start tries again.
    }
  }
  return copied;
}

/** Whoever has a wallet's token can read the wallet. */
export function maskStorageKey(key: string): string {
  return key.replace(/[0-9a-z]{16,}/gi, '…');
}
