/*
 * Exercises the vault and the key functions built on it over an in-memory web storage, with real
 * Web Crypto cut to one derivation round. Tests store keys, then lock, unlock, fill, damage or
 * empty the storage, and judge by what the getters return and by the raw stored text. The open
 * vault is module state that outlives a test, so the setup shuts it after putting a fresh storage
 * in place. Races are staged by starting a change without awaiting it, or by locking from inside
 * encrypt.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { pageLocks, replaceLocks, withLock } from '../platform/lock';
import { setStored } from '../platform/storage';
import {
  adoptDeviceMnemonic,
  getDeviceMnemonic,
  getWalletAccount,
  rememberWalletAccount,
  removeDeviceMnemonic,
  setDeviceMnemonic,
} from './accounts';
import { getDeviceSeed, setDeviceSeed, storeDeviceSeed } from './deviceSeeds';
import { biometricUnlockEnabled } from './fingerprintLink';
import { belongsTo } from './keyStorage';
import { type SealedSecret, sealText } from './sealing';
import { deriveFast, TestStorage } from './testStorage';
import {
  appLockEnabled,
  appLockKind,
  appLockUnlocked,
  disableAppLock,
  enableAppLock,
  eraseKeys,
  lockAppLock,
  NothingToLock,
  readKeys,
  unlockAppLock,
} from './vault';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);
/**
 * Each seed repeats four digits 16 times to make 64, so a short pattern such as 5eed finds it
 * wherever it lies in the clear.
 */
const [SEED, OTHER, THIRD] = ['5eed', '07e4', '3333'].map((digits) => digits.repeat(16)) as [string, string, string];
const PHRASE = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about';

let storage: TestStorage;
let warnings: unknown[][];

beforeEach(() => {
  deriveFast();
  replaceLocks(pageLocks());
  storage = new TestStorage();
  vi.stubGlobal('localStorage', storage);
  // Makes A the wallet of this device: a seed stored under A is then what getDeviceSeed returns.
  storage.setItem('wallet_token', A);
  // This is the spy's own list of calls, so warnings logged later in the test show up in it.
  warnings = vi.spyOn(console, 'warn').mockImplementation(() => {}).mock.calls;
  lockAppLock();
});

/** All that is stored, to look for what must not be there. */
const stored = () => JSON.stringify(storage.items);

test('a lock seals every key, opens with its secret only, and goes again', async () => {
  await storeDeviceSeed(SEED, A);
  await storeDeviceSeed(OTHER, B);
  await setDeviceMnemonic(PHRASE);
  await enableAppLock('correct horse', 'passphrase');
  expect([appLockEnabled(), appLockUnlocked(), appLockKind()]).toEqual([true, true, 'passphrase']);
  expect(stored()).not.toMatch(/5eed|07e4|abandon/);
  expect([getDeviceSeed(), getDeviceMnemonic()]).toEqual([SEED, PHRASE]);

  lockAppLock();
  expect([getDeviceSeed(), getDeviceMnemonic()]).toEqual(['', '']);
  // One capital letter is enough to fail. A wrong secret gives false, not an error, and leaves the
  // lock shut.
  expect([await unlockAppLock('Correct horse'), await disableAppLock('')]).toEqual([false, false]);
  expect(appLockUnlocked()).toBe(false);

  // The lock is shut here: disableAppLock opens the vault with the secret it is given, so no
  // unlock is needed first.
  expect(await disableAppLock('correct horse')).toBe(true);
  expect([appLockEnabled(), getDeviceSeed(), getDeviceMnemonic()]).toEqual([false, SEED, PHRASE]);
  // In the same run: nothing of the former lock is remembered.
  await setDeviceSeed(THIRD);
  await enableAppLock('another one', 'pin');
  expect(getDeviceSeed()).toBe(THIRD);
  lockAppLock();
  expect([await unlockAppLock('correct horse'), await unlockAppLock('another one')]).toEqual([false, true]);
  // Four keys, not three: SEED was put aside when THIRD took its place. Sorted, because the order
  // follows the names the keys are filed under.
  expect([...readKeys().values()].toSorted()).toEqual([SEED, OTHER, THIRD, PHRASE].toSorted());
});

test('a secret is derived once for all keys, under a salt of its own; an older vault has one for each until its secret changes', async () => {
  const wallets = [A, B, 'c'.repeat(32)];
  // Without a salt argument each call seals under a salt of its own, as three separate wallets.
  const older = await Promise.all(wallets.map(async (token) => [token, await sealText(SEED, '123456')]));
  storage.setItem('app_lock_v2', JSON.stringify({ version: 2, kind: 'pin', wallets: Object.fromEntries(older) }));
  const salts = () => Object.values<SealedSecret>(JSON.parse(storage.getItem('app_lock_v2')!).wallets).map(({ saltB64 }) => saltB64);
  const derived = vi.spyOn(crypto.subtle, 'deriveKey').mock.calls;
  const timesFor = async (work: () => Promise<unknown>) => {
    const before = derived.length;
    await work();
    return derived.length - before;
  };
  // Three salts under one secret need three derivations. The open vault then keeps the ciphers,
  // and a new key is sealed under a salt already in use, so storing the fourth needs none.
  expect(await timesFor(() => unlockAppLock('123456'))).toBe(3);
  expect(await timesFor(() => storeDeviceSeed(OTHER, 'd'.repeat(32)))).toBe(0);

  const before = new Set(salts());
  // Four entries share three salts here. Under the new secret no stored entry opens, so sealAll
  // draws a new salt and derives once for all four keys.
  expect([before.size, await timesFor(() => enableAppLock('654321', 'pin'))]).toEqual([3, 1]);
  // Three old salts and one new make four; a reused old salt would leave three, and one for each
  // entry would give seven.
  expect(new Set([...before, ...salts()]).size).toBe(3 + 1);
  lockAppLock();
  expect([await timesFor(() => unlockAppLock('654321')), [...readKeys().values()]]).toEqual([1, [SEED, SEED, SEED, OTHER]]);
});

test('with the last key, the lock goes, and what a fingerprint brings', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  // Set after enableAppLock, which itself turns biometric unlock off; set earlier, the last
  // expectation would prove nothing.
  setStored('biometric_unlock_enabled', '1');
  await eraseKeys((name) => belongsTo(A, name));
  expect([appLockEnabled(), appLockUnlocked(), biometricUnlockEnabled()]).toEqual([false, false, false]);
});

test('a key counts as stored when the app locks itself meanwhile', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  const encrypt = crypto.subtle.encrypt.bind(crypto.subtle);
  // Shuts the lock at the very moment of sealing. changeKeys took hold of the open vault before,
  // so it finishes with that one, and the key is sealed though the app is locked by then.
  vi.spyOn(crypto.subtle, 'encrypt').mockImplementation((...args) => (lockAppLock(), encrypt(...args)));
  expect([await storeDeviceSeed(OTHER, B), appLockUnlocked()]).toEqual([true, false]);
  await unlockAppLock('123456');
  expect(readKeys().get(B)).toBe(OTHER);
});

test('a locked app takes no other phrase for its own, and leaves none in the clear', async () => {
  await setDeviceMnemonic(PHRASE);
  await enableAppLock('123456', 'pin');
  lockAppLock();
  await adoptDeviceMnemonic(B, 'legal winner thank year wave sausage worth useful legal winner thank yellow');
  // Unlike a seed, which a locked app stores in the clear until the next unlock, this phrase must
  // not be written at all.
  expect(stored()).not.toContain('legal');
  await unlockAppLock('123456');
  expect(getDeviceMnemonic()).toBe(PHRASE);
});

test('wherever the page ends, a phrase that is taken for accounts has a wallet to go with', async () => {
  // Each round lets one more storage change through, from 0 up, and drops the later ones silently,
  // as if the page had ended there. The loop stops at the first count that suffices for both the
  // phrase and the account.
  for (let changes = 0; !getDeviceMnemonic() || getWalletAccount(B) === undefined; changes += 1) {
    storage.clear();
    storage.page = { changesLeft: changes };
    await adoptDeviceMnemonic(B, PHRASE);
    // Phrase without account is the one forbidden state; neither of them, or an account without
    // its phrase, may be left behind.
    expect([getDeviceMnemonic(), getWalletAccount(B)], `after ${changes} changes`).not.toEqual([PHRASE, undefined]);
  }
});

test('a device that only watches has nothing to lock', async () => {
  await expect(enableAppLock('123456', 'pin')).rejects.toThrow(NothingToLock);
  expect(appLockEnabled()).toBe(false);
});

test('with the lock open, a new secret takes the place of the old one; a locked tab may not do that', async () => {
  await storeDeviceSeed(SEED);
  await enableAppLock('111111', 'pin');
  await enableAppLock('222222', 'pin');
  lockAppLock();
  // The refusal comes before anything is sealed, so 222222 still opens the vault below.
  await expect(enableAppLock('333333', 'pin')).rejects.toThrow('set up already');
  expect([await unlockAppLock('111111'), await unlockAppLock('222222')]).toEqual([false, true]);
  expect(readKeys().size).toBe(1);
});

test('a key stored while the app is locked waits for the next unlock', async () => {
  await storeDeviceSeed(SEED);
  await enableAppLock('123456', 'pin');
  lockAppLock();
  expect(await storeDeviceSeed(OTHER)).toBe(true);
  // Behind a shut lock only keys marked as waiting are read, so OTHER is visible while SEED is
  // not.
  expect(getDeviceSeed()).toBe(OTHER);
  await unlockAppLock('123456');
  expect(stored()).not.toMatch(/07e4|unsealed/);
  // The waiting key is read last and so becomes the current one; SEED is put aside, which makes
  // two.
  expect([getDeviceSeed(), readKeys().size]).toEqual([OTHER, 2]);
});

describe('an entry that does not open', () => {
  async function damageEntryOf(token: string): Promise<void> {
    const vault = JSON.parse(storage.getItem('app_lock_v2')!);
    // An entry sealed under another secret stands in for a damaged one: both fail to open in the
    // same way.
    vault.wallets[token] = await sealText(OTHER, 'the former secret');
    storage.setItem('app_lock_v2', JSON.stringify(vault));
    lockAppLock();
  }
  beforeEach(async () => {
    await storeDeviceSeed(SEED, A);
    await storeDeviceSeed(OTHER, B);
    await enableAppLock('123456', 'pin');
    await damageEntryOf(B);
  });

  test('does not keep the others shut, and outlives the lock until its secret comes back', async () => {
    // One entry that opens is enough to prove the secret of a current vault.
    expect(await unlockAppLock('123456')).toBe(true);
    expect(warnings.flat().join()).toContain('a sealed entry did not open under the verified passphrase');
    expect([...readKeys().keys()]).toEqual([A]);

    // Turning the lock off moves the unopened entry of B to a place of its own instead of dropping
    // it with the vault.
    await disableAppLock('123456');
    expect(appLockEnabled()).toBe(false);
    await enableAppLock('the former secret', 'passphrase');
    // enableAppLock does not try the entries set aside; only an unlock does, so the lock has to
    // shut and open once.
    lockAppLock();
    await unlockAppLock('the former secret');
    expect(readKeys().get(B)).toBe(OTHER);
  });

  test('stays beside the key that takes its place, and goes with its wallet', async () => {
    await unlockAppLock('123456');
    await storeDeviceSeed(THIRD, B);
    // The key of A, the new key of B, and the unopened entry of B under a stray name, which still
    // belongs to B and is erased with it.
    expect(Object.keys(JSON.parse(storage.getItem('app_lock_v2')!).wallets)).toHaveLength(3);
    await eraseKeys((name) => belongsTo(B, name));
    expect(Object.keys(JSON.parse(storage.getItem('app_lock_v2')!).wallets)).toEqual([A]);
  });
});

test.for(['{"version":2,"wall', 'null', '[]'])('a vault that reads %s is kept for whoever can mend it', async (damaged) => {
  storage.setItem('app_lock_v2', damaged);
  expect(appLockEnabled()).toBe(false);
  await storeDeviceSeed(SEED);
  await enableAppLock('123456', 'pin');
  // The new vault is written to the same item, so the unreadable text must be found unchanged
  // under another name, and once only.
  expect(storage.items.filter(([item]) => item.startsWith('app_lock_damaged_'))).toEqual([[expect.any(String), damaged]]);
});

describe('locks of the first form', () => {
  const store = async (token: string, seed: string, secret: string) =>
    storage.setItem(`app_lock_v1_${token}`, JSON.stringify({ ...(await sealText(seed, secret)), kind: 'passphrase' }));

  test('become one vault', async () => {
    await store(A, SEED, 'secret');
    await store(B, OTHER, 'secret');
    expect([appLockEnabled(), appLockKind(), await unlockAppLock('wrong')]).toEqual([true, 'passphrase', false]);
    expect(await unlockAppLock('secret')).toBe(true);
    expect([getDeviceSeed(), readKeys().get(B), appLockKind()]).toEqual([SEED, OTHER, 'passphrase']);
    // The old items go only after all their keys have been written to the one vault.
    expect(stored()).not.toContain('app_lock_v1_');
  });

  test('stay as they are when one does not open', async () => {
    await store(A, SEED, 'secret');
    await store(B, OTHER, 'another');
    const before = stored();
    // Entries of this form must all open, since one alone does not prove the secret for the rest.
    // The unlock ends before it writes.
    expect(await unlockAppLock('secret')).toBe(false);
    expect(stored()).toBe(before);
  });
});

describe('when storage is full', () => {
  beforeEach(async () => {
    await storeDeviceSeed(SEED);
    await enableAppLock('123456', 'pin');
  });

  test('a new key is refused, not half stored', async () => {
    const before = stored();
    storage.isFull = true;
    // Sealing fails first, then the fallback in the clear fails too; only then is the key refused.
    expect(await storeDeviceSeed(OTHER)).toBe(false);
    await expect(setDeviceSeed(OTHER)).rejects.toThrow('quota');
    expect([stored(), getDeviceSeed()]).toEqual([before, SEED]);
  });

  test('the lock still opens, and does not come off', async () => {
    lockAppLock();
    await storeDeviceSeed(OTHER);
    storage.isFull = true;
    // Sealing OTHER fails for want of room, but that is only logged: the vault is open and OTHER
    // is read from its clear copy.
    expect([await unlockAppLock('123456'), getDeviceSeed()]).toEqual([true, OTHER]);
    await expect(disableAppLock('123456')).rejects.toThrow('quota');
    storage.isFull = false;
    lockAppLock();
    // With room again, this unlock seals what was waiting and removes the clear copy.
    expect([await unlockAppLock('123456'), readKeys().size]).toEqual([true, 2]);
    expect(stored()).not.toMatch(/5eed|07e4/);
  });
});

test('without its last key the lock is gone', async () => {
  await storeDeviceSeed(SEED, A);
  await setDeviceMnemonic(PHRASE);
  await enableAppLock('123456', 'pin');
  await eraseKeys((name) => belongsTo(A, name));
  // The phrase is still sealed, so the lock stays until that goes too.
  expect(appLockEnabled()).toBe(true);
  await removeDeviceMnemonic();
  expect([appLockEnabled(), appLockUnlocked(), storage.getItem('app_lock_v2')]).toEqual([false, false, null]);
});

test('a device that is erased while another tab seals a key does not get its old ones back', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  const storing = storeDeviceSeed(OTHER, B);
  // Lets the change get under way before the storage is emptied, as another tab would do it.
  // sealAll then finds the storage changed and gives up, and changeKeys starts again from what is
  // left, which is nothing but the new key.
  await new Promise(setImmediate);
  storage.clear();
  expect([await storing, [...readKeys()]]).toEqual([true, [[B, OTHER]]]);
});

test('a lock that shuts while the secret is typed once more stays shut', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  const opening = unlockAppLock('123456');
  // unlockAppLock noted at its call that the vault was open. Finding it shut at the end, it
  // reports the secret as right but does not open it again.
  lockAppLock();
  expect([await opening, appLockUnlocked(), getDeviceSeed()]).toEqual([true, false, '']);
});

test('a lock that shuts while it gets another secret stays shut', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  const changing = enableAppLock('654321', 'pin');
  // enableAppLock looks at the open vault only once it holds the custody lock. Locking without
  // this pause would make it refuse instead.
  await new Promise(setImmediate);
  lockAppLock();
  await changing;
  expect([appLockUnlocked(), await unlockAppLock('654321'), getDeviceSeed()]).toEqual([false, true, SEED]);
});

test('a lock that shuts before it could be turned off, and then cannot be, stays shut', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  let end = () => {};
  const busy = new Promise<void>((resolve) => (end = resolve));
  // Holds the custody lock, so disableAppLock has noted the open vault but must wait while the app
  // locks and storage fills up.
  const otherTab = withLock('custody', () => busy);
  const ending = disableAppLock('123456');
  lockAppLock();
  storage.isFull = true;
  end();
  await otherTab;
  await expect(ending).rejects.toThrow('quota');
  expect([appLockEnabled(), appLockUnlocked()]).toEqual([true, false]);
});

test('the phrase of a further account keeps its number when the lock shuts while it is sealed', async () => {
  await storeDeviceSeed(SEED, A);
  await enableAppLock('123456', 'pin');
  const encrypt = crypto.subtle.encrypt.bind(crypto.subtle);
  vi.spyOn(crypto.subtle, 'encrypt').mockImplementation((...args) => {
    lockAppLock();
    return encrypt(...args);
  });
  // The lock shuts while the phrase is being sealed; after the next unlock both the phrase and
  // account 3 must be there.
  await rememberWalletAccount(B, PHRASE, { keyHex: OTHER, account: 3 });
  await unlockAppLock('123456');
  expect([getDeviceMnemonic(), getWalletAccount(B)]).toEqual([PHRASE, 3]);
});
