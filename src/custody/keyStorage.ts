// How spending keys lie in web storage: in the clear while there is no app lock, sealed while there is one. Storage is
// used directly: a key that is only kept in memory counts as not stored.
import { clock } from '../platform/clock';
import { removeStored, storedKeys } from '../platform/storage';
import { fieldsOf } from '../platform/storedValue';
import type { SealedSecret } from './sealing';

/**
 * What a key is filed under: a wallet's token, "default" for a wallet without one, or `stray_<token>_<ms>` for a key
 * that had to make room for another one.
 */
export type WalletKey = string;

/** The recovery phrase that accounts are made from is filed under this name. */
export const MNEMONIC = 'device_mnemonic';

/** In the order in which they are looked through. */
export type Keys = Map<WalletKey, string>;

/** Files a key. One that was there before is put aside, never lost. */
export function putKey(keys: Keys, name: WalletKey, text: string): void {
  const before = keys.get(name);
  keys.set(name, text);
  if (before !== undefined && !isSame(before, text)) parkKey(keys, name, before);
  for (const stray of straysOf(keys, name)) {
    if (stray !== name && isSame(keys.get(stray)!, text)) keys.delete(stray);
  }
}

export function parkKey(keys: Keys, name: WalletKey, text: string): void {
  if (straysOf(keys, name).some((stray) => isSame(keys.get(stray)!, text))) return;
  keys.set(strayName(keys, name), text);
}

export function strayName(taken: ReadonlyMap<WalletKey, unknown>, name: WalletKey): WalletKey {
  let at = clock.now();
  while (taken.has(`${strayPrefix(name)}${at}`)) at += 1;
  return `${strayPrefix(name)}${at}`;
}

const straysOf = (keys: Keys, name: WalletKey) => [...keys.keys()].filter((other) => other.startsWith(strayPrefix(name)));

function strayPrefix(name: WalletKey): string {
  const token = name === MNEMONIC ? 'phrase' : (/^stray_(.+)_\d+$/.exec(name)?.[1] ?? name);
  return `stray_${token}_`;
}

/** The wallet's own key, or one that was put aside for it. */
export function belongsTo(token: string, name: WalletKey): boolean {
  return name === token || name.startsWith(strayPrefix(token));
}

/** What accounts are made from, or were before another phrase took its place. */
export const isPhrase = (name: WalletKey) => belongsTo(MNEMONIC, name);

export const isSame = (a: string, b: string) => a.trim() === b.trim();

const SEED = 'device_seed_';
/** Marks a key in the clear that is newer than the vault's: it could not be sealed when it was stored. */
const UNSEALED = 'seed_unsealed_';
const MNEMONIC_UNSEALED = 'mnemonic_unsealed';

const clearItem = (name: WalletKey) => (name === MNEMONIC ? MNEMONIC : SEED + name);
const markItem = (name: WalletKey) => (name === MNEMONIC ? MNEMONIC_UNSEALED : UNSEALED + name);

export function clearKeys(): { name: WalletKey; text: string; marked: boolean }[] {
  const names = storedKeys(SEED).map((item) => item.slice(SEED.length));
  return [...names, MNEMONIC].flatMap((name) => {
    const text = readItem(clearItem(name));
    return text ? { name, text, marked: readItem(markItem(name)) !== '' } : [];
  });
}

/** Fails when storage refuses; nothing is changed then. */
export function writeClearKey(name: WalletKey, text: string, marked: boolean): void {
  const wasMarked = readItem(markItem(name)) !== '';
  if (marked) localStorage.setItem(markItem(name), '1');
  try {
    localStorage.setItem(clearItem(name), text);
  } catch (error) {
    if (marked && !wasMarked) removeStored(markItem(name));
    throw error;
  }
  if (!marked) removeStored(markItem(name));
}

export function removeClearKey(name: WalletKey): void {
  removeStored(clearItem(name));
  removeStored(markItem(name));
}

export function removeAllClearKeys(): void {
  for (const item of [...storedKeys(SEED), ...storedKeys(UNSEALED)]) removeStored(item);
  removeClearKey(MNEMONIC);
}

export type LockKind = 'pin' | 'passphrase';
export type SealedKeys = Map<WalletKey, SealedSecret>;

/** `app_lock_v2` is the vault. In `app_lock_kept_v1` lies what did not open when a lock was turned off. */
export type SealedPlace = 'app_lock_v2' | 'app_lock_kept_v1';

export function readSealedKeys(place: SealedPlace): SealedKeys {
  const { wallets, mnemonic } = parseItem(place);
  const entries = Object.entries(fieldsOf(wallets));
  if (mnemonic) entries.push([MNEMONIC, mnemonic]);
  // An entry of another form does not open, and stays for whoever can read it.
  return new Map(entries as [WalletKey, SealedSecret][]);
}

export function writeSealedKeys(place: SealedPlace, sealed: SealedKeys, kind = lockKind()): void {
  const { [MNEMONIC]: mnemonic, ...wallets } = Object.fromEntries(sealed);
  keepUnreadable(place);
  if (sealed.size === 0) removeStored(place);
  else localStorage.setItem(place, JSON.stringify({ version: 2, kind, wallets, ...(mnemonic && { mnemonic }) }));
}

/** Somebody may still be able to mend it. */
function keepUnreadable(place: SealedPlace): void {
  const text = readItem(place);
  if (text && !('wallets' in parseItem(place))) localStorage.setItem(`app_lock_damaged_${clock.now()}`, text);
}

export function lockKind(): LockKind {
  const [firstOld] = storedKeys(OLD);
  const { kind } = { ...(firstOld && parseItem(firstOld)), ...parseItem('app_lock_v2') };
  return kind === 'passphrase' ? kind : 'pin';
}

/** The first form of the lock had an entry for each wallet. */
const OLD = 'app_lock_v1_';

export function readOldSealedKeys(): SealedKeys {
  const sealed: SealedKeys = new Map();
  for (const item of storedKeys(OLD)) {
    const { saltB64, ivB64, ciphertextB64 } = parseItem(item);
    if (typeof saltB64 !== 'string' || typeof ivB64 !== 'string' || typeof ciphertextB64 !== 'string') continue;
    sealed.set(item.slice(OLD.length), { saltB64, ivB64, ciphertextB64 });
  }
  return sealed;
}

export const removeOldSealedKey = (name: WalletKey) => removeStored(OLD + name);

/** What the keys of this device are filed under, also while they cannot be read. */
export function keyNames(): WalletKey[] {
  const sealed = [readSealedKeys('app_lock_v2'), readOldSealedKeys(), readSealedKeys('app_lock_kept_v1')];
  return [...clearKeys().map(({ name }) => name), ...sealed.flatMap((keys) => [...keys.keys()])];
}

/** Differs as soon as anybody has changed anything about the keys of this device. */
export function keyStorageState(): string {
  const items = ['device_', UNSEALED, MNEMONIC_UNSEALED, 'app_lock_'].flatMap((prefix) => storedKeys(prefix));
  return JSON.stringify(items.map((item) => [item, readItem(item)]));
}

function readItem(item: string): string {
  try {
    return localStorage.getItem(item) ?? '';
  } catch {
    return '';
  }
}

function parseItem(item: string): Readonly<Record<string, unknown>> {
  try {
    return fieldsOf(JSON.parse(readItem(item)));
  } catch {
    return {};
  }
}
