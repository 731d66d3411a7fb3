/*
 * Checks that key items in localStorage are copied to an iPhone's keychain, and come back from it
 * when web storage has lost them. A Map behind a fake plugin plays the keychain and can be told to
 * refuse calls. The tests write to localStorage as any code would and compare both sides, waiting
 * for keychainSettled where a change may need another try.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { keychainSettled } from './keychainChanges';
import { maskStorageKey, mirrorAllToKeychain, mirrorToKeychain, restoreFromKeychain } from './keychainMirror';

const A = 'a1'.repeat(16);
/**
 * Taken before any test runs, so that whatever mirroring puts on Storage.prototype can be undone
 * at the end.
 */
const ownStorage = Object.getOwnPropertyDescriptors(Storage.prototype);
afterAll(() => void Object.defineProperties(Storage.prototype, ownStorage));

const keychain = new Map<string, string>();
let refusals = 0;
/**
 * Uses up one refusal per call: with 1 the first call fails and the next one works, with Infinity
 * none ever does.
 */
const check = () => {
  if (refusals-- > 0) throw new Error('The keychain is locked.');
};
/**
 * The check comes first, so a refused call leaves the Map as it was. An accepted one changes it
 * during the call itself, not later.
 */
const SecureStore = {
  set: async ({ key, value }: { key: string; value: string }) => (check(), void keychain.set(key, value)),
  get: async ({ key }: { key: string }) => (check(), { value: keychain.get(key) }),
  remove: async ({ key }: { key: string }) => (check(), void keychain.delete(key)),
  keys: async () => (check(), { keys: [...keychain.keys()] }),
};

function onPhone(platform: string): void {
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => platform, registerPlugin: () => SecureStore });
}

beforeEach(() => {
  keychain.clear();
  refusals = 0;
  onPhone('ios');
});

test('elsewhere than on iOS nothing is copied', async () => {
  onPhone('android');
  keychain.set('device_mnemonic', 'one');
  mirrorToKeychain();
  localStorage.setItem(`device_seed_${A}`, 'seed');
  expect([await restoreFromKeychain(), await mirrorAllToKeychain(), keychain.size]).toEqual([[], 0, 1]);
});

// Only the missing seed returns: wallets_v1 keeps its newer value, and an empty entry is not
// counted as restored.
test('what the system threw away comes back, and nothing else changes', async () => {
  keychain.set(`device_seed_${A}`, 'lost').set('wallets_v1', 'old').set('empty', '');
  localStorage.setItem('wallets_v1', 'new');
  expect(await restoreFromKeychain()).toEqual(['device_seed_…']);
  expect([localStorage.getItem(`device_seed_${A}`), localStorage.getItem('wallets_v1')]).toEqual(['lost', 'new']);
});

test('every change of a key is made in the keychain too', async () => {
  localStorage.setItem('app_lock_v2', 'vault');
  localStorage.setItem('accent', 'teal');
  expect(await mirrorAllToKeychain()).toBe(1);
  mirrorToKeychain();
  // A second call must do no harm.
  mirrorToKeychain();
  localStorage.setItem(`device_seed_${A}`, 'seed');
  localStorage.setItem(`status_cache_${A}`, '{}');
  // Both storages share Storage.prototype, so an item of the same name in the session's storage
  // has to be told apart.
  sessionStorage.setItem('device_mnemonic', 'not this one');
  localStorage.removeItem('app_lock_v2');
  expect([...keychain]).toEqual([[`device_seed_${A}`, 'seed']]);
  await keychainSettled();
  expect(localStorage).toHaveLength(3);

  // One refusal must not leave a removed key behind in the keychain; the removal gets there all
  // the same.
  refusals = 1;
  localStorage.removeItem(`device_seed_${A}`);
  await keychainSettled();
  expect(keychain.size).toBe(0);

  // Endless refusals reach no caller: setting and removing still work in web storage.
  refusals = Infinity;
  localStorage.setItem(`device_seed_${A}`, 'next');
  localStorage.removeItem(`device_seed_${A}`);
  expect([localStorage.getItem(`device_seed_${A}`), await mirrorAllToKeychain()]).toEqual([null, 0]);
});

// Were the keychain written although web storage threw, the next restore would bring back a value
// that was never stored.
test('what web storage refuses does not come back from the keychain', () => {
  mirrorToKeychain();
  expect(() => localStorage.setItem(`device_seed_${A}`, 'x'.repeat(20_000_000))).toThrow('quota');
  expect(keychain.size).toBe(0);
});

// The token gives way to an ellipsis, whatever its length, while a stray's time stays readable.
// Names without a token are left alone.
test.for([
  [`device_seed_${A}`, 'device_seed_…'],
  [`device_seed_stray_${'Zz9'.repeat(6)}_1767225600000`, 'device_seed_stray_…_1767225600000'],
  ['wallets_v1', 'wallets_v1'],
  ['account_high_water', 'account_high_water'],
])('of %s one may read %s', ([key, masked]) => {
  expect(maskStorageKey(key!)).toBe(masked);
});
