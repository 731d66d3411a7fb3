// The keys of this device, and the optional lock before them. Whoever wants a key or changes one comes through here.
//
// Web storage is the only record; an open vault is a list of what its sealed entries say. Every change works on all keys
// at once, one tab at a time, and writes a key to its new place before it leaves the old one. So whenever the page or the
// whole device stops, each key can still be read, here or after the next unlock.
import { noteUsedTokens } from '../connection/unusedTokens';
import { logError } from '../platform/eventLog';
import { withLock } from '../platform/lock';
import { settled } from '../platform/settled';
import { disableBiometricUnlock } from './fingerprintLink';
import { keychainSettled } from './keychainChanges';
import {
  belongsTo,
  clearKeys,
  type Keys,
  keyStorageState,
  lockKind,
  type LockKind,
  putKey,
  readOldSealedKeys,
  readSealedKeys,
  removeAllClearKeys,
  removeClearKey,
  removeOldSealedKey,
  type SealedKeys,
  type SealedPlace,
  strayName,
  type WalletKey,
  writeClearKey,
  writeSealedKeys,
} from './keyStorage';
import { type Ciphers, newSalt, openSealed, type SealedSecret, sealText } from './sealing';

/** What this page knows while the lock is open. */
interface OpenVault {
  secret: string;
  /** Deriving them takes a moment, at each unlock. */
  ciphers: Ciphers;
  /** What each sealed entry says; undefined when it does not open under this secret. */
  texts: Map<string, string | undefined>;
}

const vaultUnder = (secret: string): OpenVault => ({ secret, ciphers: new Map(), texts: new Map() });

let open: OpenVault | undefined;

/** The app has locked itself meanwhile, and nobody can tell what its keys are. */
export class AppLocked extends Error {
  override readonly name = 'AppLocked';
  override readonly message = 'The app is locked.';
}

/** There is no key on this device that could be locked. */
export class NothingToLock extends Error {
  override readonly name = 'NothingToLock';
  override readonly message = 'nothing-to-lock';
}

export const appLockEnabled = () => readSealedKeys('app_lock_v2').size > 0 || readOldSealedKeys().size > 0;
export const appLockUnlocked = () => open !== undefined;
/** There are keys that cannot be read now. */
export const appLockShut = () => !appLockUnlocked() && appLockEnabled();
export const appLockKind = lockKind;

const forgetters: (() => void)[] = [];

/** Whoever keeps a key in memory, or what was made from one, forgets it when the lock shuts. */
export function onAppLock(forget: () => void): void {
  forgetters.push(forget);
}

/** Forgets every key that was sealed. */
export function lockAppLock(): void {
  open = undefined;
  for (const forget of forgetters) forget();
}

/** True when the secret opened the vault. Takes in what was stored meanwhile without being sealed. */
export function unlockAppLock(secret: string): Promise<boolean> {
  const former = open;
  return alone(async () => (await unlock(secret, former)) !== undefined);
}

/** The app may be locked again while this still works, so what it opened is handed on, not looked up. */
async function unlock(secret: string, former: OpenVault | undefined): Promise<OpenVault | undefined> {
  if (!appLockEnabled()) return undefined;
  const vault = former?.secret === secret ? former : vaultUnder(secret);
  if (!(await fits(vault))) return undefined;
  if ([...readSealedKeys('app_lock_v2').values()].some((sealed) => textOf(sealed, vault) === undefined)) {
    console.warn('app lock: a sealed entry did not open under the verified passphrase — that wallet needs restoring');
  }
  replaceOpen(former, vault);
  try {
    await sealAll(readKeys(vault), vault);
  } catch (error) {
    // Storage is full. The keys are open all the same, and the next unlock tries again.
    logError('app', 'seal_failed', error);
  }
  return vault;
}

/** A lock that was open, and has shut meanwhile, stays shut. */
function replaceOpen(former: OpenVault | undefined, vault: OpenVault): void {
  if (!former || open) open = vault;
}

/** Opens what is still unread. Entries of the first form open all together or not at all. */
async function fits(vault: OpenVault): Promise<boolean> {
  const current = [...readSealedKeys('app_lock_v2').values()];
  const old = [...readOldSealedKeys().values()];
  const kept = [...readSealedKeys('app_lock_kept_v1').values()];
  await Promise.all(
    [...current, ...old, ...kept].map(async (sealed) => {
      const id = idOf(sealed);
      if (!vault.texts.has(id)) vault.texts.set(id, await openSealed(sealed, vault.secret, vault.ciphers));
    }),
  );
  const opens = (sealed: SealedSecret) => textOf(sealed, vault) !== undefined;
  return current.length > 0 ? current.some(opens) : old.every(opens);
}

const idOf = (sealed: SealedSecret) => JSON.stringify(sealed);
const textOf = (sealed: SealedSecret, vault: OpenVault | undefined) => vault?.texts.get(idOf(sealed));

/** All keys that can be read at this moment. */
export function readKeys(vault = open): Keys {
  const isLocked = !vault && appLockEnabled();
  const clear = clearKeys();
  const keys: Keys = new Map();
  const put = ([name, text]: readonly [WalletKey, string | undefined]) => text && putKey(keys, name, text);

  // The last one filed under a name is the current one, so the newest come last.
  if (vault) readSealedKeys('app_lock_kept_v1').forEach((sealed, name) => put([name, textOf(sealed, vault)]));
  if (!isLocked) clear.forEach(({ name, text, marked }) => !marked && put([name, text]));
  if (vault) {
    readOldSealedKeys().forEach((sealed, name) => put([name, textOf(sealed, vault)]));
    readSealedKeys('app_lock_v2').forEach((sealed, name) => put([name, textOf(sealed, vault)]));
  }
  clear.forEach(({ name, text, marked }) => marked && put([name, text]));
  return keys;
}

/** Some key here cannot be read: the lock is shut, or an entry is damaged. */
export function hasUnreadKeys(ofWallet?: string): boolean {
  const sealed = [readSealedKeys('app_lock_v2'), readOldSealedKeys(), readSealedKeys('app_lock_kept_v1')];
  return sealed
    .flatMap((keys) => [...keys])
    .some(([name, entry]) => (!ofWallet || belongsTo(ofWallet, name)) && textOf(entry, open) === undefined);
}

/**
 * The only way to change keys. They are sealed when there is a lock; where that fails they are stored in the clear until
 * the next unlock, as losing them would be worse. Fails when storage takes neither.
 */
export function changeKeys(changeOnly: (keys: Keys) => void): Promise<void> {
  const change = (keys: Keys) => {
    changeOnly(keys);
    noteUsedTokens([...keys.keys()]);
  };
  return alone(async () => {
    const vault = open;
    if (vault && appLockEnabled() && (await fits(vault))) {
      const keys = readKeys(vault);
      change(keys);
      try {
        await sealAll(keys, vault);
        return;
      } catch (error) {
        logError('app', 'seal_failed', error);
      }
    }
    const before = readKeys();
    const after = new Map(before);
    change(after);
    writeClearKeys(before, after, appLockEnabled());
  });
}

/** For a key that can be had again: it is not worth lying in the clear until the next unlock. */
export function changeKeysUnlessLocked(change: (keys: Keys) => void): Promise<void> {
  return changeKeys((keys) => {
    if (appLockShut()) throw new AppLocked();
    change(keys);
  });
}

function writeClearKeys(before: Keys, after: Keys, marked: boolean): void {
  const changed = [...after].filter(([name, text]) => before.get(name) !== text);
  // What was put aside first, and only then what takes its place.
  const added = changed.filter(([name]) => !before.has(name));
  const replaced = changed.filter(([name]) => before.has(name));
  for (const [name, text] of [...added, ...replaced]) writeClearKey(name, text, marked);
  for (const name of before.keys()) if (!after.has(name)) removeClearKey(name);
}

/** Puts all keys into the vault, in one write, and then removes every other copy. */
async function sealAll(keys: Keys, vault: OpenVault, kind = lockKind(), former = vault): Promise<void> {
  const state = keyStorageState();
  const stored = readSealedKeys('app_lock_v2');
  const next: SealedKeys = new Map();
  // One salt for all keys under a secret: unlocking then takes no longer with each wallet.
  const salt = [...stored.values()].find((sealed) => textOf(sealed, vault) !== undefined)?.saltB64 ?? newSalt();
  for (const [name, text] of keys) {
    const sealed = stored.get(name);
    next.set(name, sealed && textOf(sealed, vault) === text ? sealed : await seal(text, vault, salt));
  }
  for (const [name, sealed] of stored) {
    if (textOf(sealed, former) === undefined) next.set(next.has(name) ? strayName(next, name) : name, sealed);
  }
  // Another tab has erased wallets while we were sealing them: they must not come back.
  if (keyStorageState() !== state) throw new Error('The keys of this device have changed meanwhile.');

  if (!isEqual(next, stored)) writeSealedKeys('app_lock_v2', next, kind);
  removeAllClearKeys();
  readOldSealedKeys().forEach((sealed, name) => textOf(sealed, former) !== undefined && removeOldSealedKey(name));
  filterSealed('app_lock_kept_v1', (_, sealed) => textOf(sealed, former) === undefined);
}

async function seal(text: string, vault: OpenVault, salt: string): Promise<SealedSecret> {
  const sealed = await sealText(text, vault.secret, salt, vault.ciphers);
  vault.texts.set(idOf(sealed), text);
  return sealed;
}

function isEqual(a: SealedKeys, b: SealedKeys): boolean {
  return a.size === b.size && [...a].every(([name, sealed]) => b.get(name) === sealed);
}

function filterSealed(place: SealedPlace, stays: (name: WalletKey, sealed: SealedSecret) => boolean): void {
  const sealed = readSealedKeys(place);
  const left = new Map([...sealed].filter((entry) => stays(...entry)));
  if (left.size < sealed.size) writeSealedKeys(place, left);
}

/** Seals every key of this device. With the lock open already, it gets another secret. */
export function enableAppLock(secret: string, kind: LockKind): Promise<void> {
  return alone(async () => {
    const former = open;
    if (appLockEnabled() && !(former && (await fits(former)))) throw new Error('An app lock is set up already. Unlock it first.');
    const keys = readKeys(former);
    if (keys.size === 0) throw new NothingToLock();
    const vault = vaultUnder(secret);
    await sealAll(keys, vault, kind, former ?? vault);
    replaceOpen(former, vault);
    await settled([disableBiometricUnlock()]); // it would still bring the secret of a former lock
  });
}

/** Stores every key in the clear again. False when the secret is wrong. */
export function disableAppLock(secret: string): Promise<boolean> {
  const former = open;
  return alone(async () => {
    const vault = await unlock(secret, former);
    if (!vault) return false;
    keepUnopened(vault);
    try {
      writeClearKeys(new Map(clearKeys().map(({ name, text }) => [name, text])), readKeys(vault), false);
    } catch (error) {
      // Storage is full: the lock stays, and the copies go again.
      await sealAll(readKeys(vault), vault).catch(() => {}); // the next unlock sees to it
      throw error;
    }
    readOldSealedKeys().forEach((_, name) => removeOldSealedKey(name));
    writeSealedKeys('app_lock_v2', new Map());
    return true;
  });
}

/** What is damaged, or sealed under another secret, is tried again whenever a lock is opened. */
function keepUnopened(vault: OpenVault): void {
  const kept = readSealedKeys('app_lock_kept_v1');
  const known = new Set([...kept.values()].map(idOf));
  const sealed = [...readOldSealedKeys(), ...readSealedKeys('app_lock_v2')];
  const unopened = sealed.filter(([, entry]) => textOf(entry, vault) === undefined && !known.has(idOf(entry)));
  for (const [name, entry] of unopened) kept.set(kept.has(name) ? strayName(kept, name) : name, entry);
  if (unopened.length > 0) writeSealedKeys('app_lock_kept_v1', kept);
}

/**
 * Erases keys for good, also behind a shut lock, and in the same moment whatever else `rest` removes: a page that ends
 * before that has removed nothing.
 */
export function eraseKeys(goes: (name: WalletKey) => boolean, rest = () => {}): Promise<void> {
  return alone(async () => {
    filterSealed('app_lock_kept_v1', (name) => !goes(name));
    filterSealed('app_lock_v2', (name) => !goes(name));
    for (const { name } of clearKeys()) if (goes(name)) removeClearKey(name);
    rest();
  });
}

const alone = <Result>(work: () => Promise<Result>) => withLock('custody', () => work().finally(afterwards));

async function afterwards(): Promise<void> {
  // The lock went with the last key behind it. What opened it must not open, or pass for opening, a later one.
  if (open && !appLockEnabled()) {
    open = undefined;
    await settled([disableBiometricUnlock()]);
  }
  // Whoever waits for the end may load the page again: what was erased must not come back from the keychain then.
  await keychainSettled();
}
