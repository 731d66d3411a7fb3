/*
 * Checks which key or phrase on a device ends up signing for an address, and which account numbers
 * and birthdays are noted along with it. Addresses that a key has to match are derived by the
 * signer itself, so a test stores keys under wallet tokens, asks for an address and then looks at
 * what was returned and what was filed. A fresh TestStorage stands in for localStorage and wallet
 * A is selected before each test; where B has to be the current wallet, the test selects it.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { cacheStatus } from '../connection/statusCache';
import { removeWallet, selectWallet, upsertWallet } from '../connection/walletRegistry';
import { pageLocks, replaceLocks } from '../platform/lock';
import {
  getDeviceMnemonic,
  getWalletAccount,
  nextAccountIndex,
  removeDeviceMnemonic,
  rememberWalletAccount,
  setDeviceMnemonic,
  setWalletAccount,
} from './accounts';
import { addressBirthday, earliestBirthday, setBirthday, tokenBirthday, walletBirthday } from './birthdays';
import {
  candidateDeviceSeeds,
  deviceHasKeyFor,
  findSeedForAddress,
  forgetDeviceSeed,
  getDeviceSeed,
  isMnemonicSeed,
  isSeedText,
  networkOfAddress,
  recoverySecretFor,
  resolveDeviceSeed,
  resolveKeyForAddress,
  SeedRequiredError,
  storeDeviceSeed,
} from './deviceSeeds';
import * as signer from './signer';
import { TestStorage } from './testStorage';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);
/**
 * Both have 64 hexadecimal digits, which makes them keys; anything else would be searched as a
 * phrase, account by account.
 */
const KEY = '5eed'.repeat(16);
const OTHER = '07e4'.repeat(16);
const PHRASE = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about';
const ANOTHER_PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow';

const addressOf = (seed: string) => signer.addressFromSeed(seed, 'mainnet');

let storage: TestStorage;

beforeEach(() => {
  replaceLocks(pageLocks());
  storage = new TestStorage();
  vi.stubGlobal('localStorage', storage);
  selectWallet(A);
});

describe('the key that signs for the current wallet', () => {
  test('is asked of the user only when this device has none', async () => {
    await expect(resolveDeviceSeed()).rejects.toThrow(SeedRequiredError);
    await expect(resolveDeviceSeed(await addressOf(KEY))).rejects.toThrow(SeedRequiredError);
    await storeDeviceSeed(KEY);
    expect([await resolveDeviceSeed(), await resolveDeviceSeed(await addressOf(KEY))]).toEqual([KEY, KEY]);
  });

  // A starts with OTHER and B with KEY. Asking for the address of KEY as A finds it under B,
  // copies B's birthday of 500 to A, files KEY under A and parks OTHER as a stray of A. That stray
  // is where B then finds OTHER.
  test('is found where another wallet has it; the wrong one is put aside and found again by its owner', async () => {
    await storeDeviceSeed(OTHER, A);
    await storeDeviceSeed(KEY, B);
    setBirthday(500, undefined, B);
    expect(await resolveDeviceSeed(await addressOf(KEY))).toBe(KEY);
    expect([getDeviceSeed(), walletBirthday()]).toEqual([KEY, 500]);
    expect(candidateDeviceSeeds().get(OTHER)).toMatch(new RegExp(`^stray_${A}_\\d+$`));

    selectWallet(B);
    expect(await resolveDeviceSeed(await addressOf(OTHER))).toBe(OTHER);
    // Asked again and again, it puts nothing aside twice.
    for (const seed of [KEY, OTHER, KEY, OTHER]) await resolveDeviceSeed(await addressOf(seed));
    // Two wallets with one key and one stray each. Every switch parks the key that was there and
    // deletes the stray equal to the new one, so the count stays at four.
    expect(storage.items.filter(([item]) => item.startsWith('device_seed_'))).toHaveLength(4);
  });

  // Storing the found key is only a convenience for the next time: its failure is swallowed, the
  // caller still gets the key, and A keeps what it had.
  test('is given even when storage is full, and the wrong one stays', async () => {
    await storeDeviceSeed(OTHER, A);
    await storeDeviceSeed(KEY, B);
    storage.isFull = true;
    expect(await resolveDeviceSeed(await addressOf(KEY))).toBe(KEY);
    expect(getDeviceSeed()).toBe(OTHER);
  });

  // No wallet has a key here, so the accounts of the phrase are searched. The hit also notes
  // account 2 for A, and without that note recoverySecretFor would give the bare key instead of
  // the phrase.
  test('is made from the phrase of this device when it is one of its accounts', async () => {
    await setDeviceMnemonic(PHRASE);
    const third = await signer.accountAddress(PHRASE, 'mainnet', 2);
    expect(await resolveDeviceSeed(third)).toBe(await signer.accountSeedHex(PHRASE, 2));
    expect([getWalletAccount(A), await recoverySecretFor(third)]).toEqual([2, PHRASE]);
  });

  test('comes back with the phrase for any account that was made here, however many there are', async () => {
    await setDeviceMnemonic(PHRASE);
    const address = await signer.accountAddress(PHRASE, 'mainnet', 49);
    // The search covers accounts 0 to 19, so 49 is reached only through this note. It takes both
    // calls: the wallet is looked up by its address, and its token then leads to the number.
    upsertWallet(A, address);
    setWalletAccount(A, 49);
    const key = await signer.accountSeedHex(PHRASE, 49);
    expect([await recoverySecretFor(address), await resolveDeviceSeed(address)]).toEqual([PHRASE, key]);
    expect(await resolveKeyForAddress(PHRASE, address)).toEqual({ keyHex: key, account: 49 }); // typed again
  });

  // The search swallows signer failures and would look like a missing key. ensureSigner is
  // therefore called before SeedRequiredError is thrown, so that nobody is asked for a phrase that
  // could not help.
  test('is not asked for when the signer is what is missing', async () => {
    await storeDeviceSeed(KEY);
    vi.spyOn(signer, 'ensureSigner').mockRejectedValue(new Error('No room for the signer.'));
    await expect(resolveDeviceSeed(await addressOf(OTHER))).rejects.toThrow('No room for the signer.');
  });
});

test('a wallet can lose its own key and keep those put aside for it', async () => {
  await storeDeviceSeed(OTHER);
  // Filing KEY over OTHER parks OTHER as a stray of A. Forgetting A deletes just the entry under
  // its own token, so the stray can still be found by address.
  await storeDeviceSeed(KEY);
  await forgetDeviceSeed(A);
  expect([getDeviceSeed(), await findSeedForAddress(await addressOf(OTHER))]).toEqual(['', OTHER]);
});

test('a phrase or key is what it is for an address, or nothing', async () => {
  const second = await signer.accountAddress(PHRASE, 'testnet', 1);
  expect(await resolveKeyForAddress(` ${PHRASE} `, second)).toEqual({
    keyHex: await signer.accountSeedHex(PHRASE, 1),
    account: 1,
  });
  // The first account is given as the phrase itself, not as its derived key, while account 1 above
  // comes as hexadecimal digits.
  expect(await resolveKeyForAddress(PHRASE, await addressOf(PHRASE))).toEqual({ keyHex: PHRASE, account: 0 });
  expect(await resolveKeyForAddress(KEY, await addressOf(KEY))).toEqual({ keyHex: KEY, account: undefined });
  expect(await resolveKeyForAddress(KEY, second)).toBeUndefined();
});

test('whether this device can spend is denied only when it is sure', async () => {
  const address = await addressOf(KEY);
  expect(await deviceHasKeyFor(address)).toBe(false);
  await setDeviceMnemonic(PHRASE);
  // A phrase is not among the candidate seeds, and with no other seed to try the address might be
  // one of its accounts: hence undefined, not false.
  expect(await deviceHasKeyFor(address)).toBeUndefined();
  await storeDeviceSeed(OTHER);
  expect(await deviceHasKeyFor(address)).toBe(false);
  // A key counts whichever wallet it is filed under, although A is the current one.
  await storeDeviceSeed(KEY, B);
  expect(await deviceHasKeyFor(address)).toBe(true);
  expect(await deviceHasKeyFor('')).toBeUndefined();
});

test('a typed phrase becomes the one of this device unless there is another', async () => {
  await rememberWalletAccount(A, PHRASE, { keyHex: KEY, account: 3 });
  expect([getDeviceMnemonic(), getWalletAccount(A)]).toEqual([PHRASE, 3]);
  // Capitals and a line break between words do not make it another phrase, so B gets its number.
  await rememberWalletAccount(B, ` ${PHRASE.toUpperCase().replace(' ', '\n')}`, { keyHex: KEY, account: 4 });
  expect(getWalletAccount(B)).toBe(4);
  // An account number means something only together with the phrase of this device. Another phrase
  // does not replace that one, and B loses its 4 instead of pointing at the wrong account.
  await rememberWalletAccount(B, ANOTHER_PHRASE, { keyHex: KEY, account: 0 });
  expect([getDeviceMnemonic(), getWalletAccount(B)]).toEqual([PHRASE, undefined]);
  await rememberWalletAccount(A, KEY, { keyHex: KEY, account: undefined });
  expect(getWalletAccount(A)).toBeUndefined();
});

test('account numbers are given out once, and anew for another phrase', async () => {
  expect(nextAccountIndex()).toBe(0);
  upsertWallet(A);
  upsertWallet(B);
  setWalletAccount(A, 0);
  setWalletAccount(B, 1);
  // Without the stored mark the numbers noted with the wallets still count: 0 and 1 are taken, so
  // 2 is next.
  storage.removeItem('account_high_water');
  expect(nextAccountIndex()).toBe(2);
  setWalletAccount(B, 3);
  // Number 3 stays used up after its wallet is gone; given out again, it would derive the removed
  // wallet's address for a new one.
  removeWallet(B);
  expect(nextAccountIndex()).toBe(4);
  removeWallet(A);
  await removeDeviceMnemonic();
  expect(nextAccountIndex()).toBe(0);
});

test('birthdays: the address keeps the earliest, the wallet the latest word', () => {
  setBirthday(0, 'vesh:one');
  expect([walletBirthday(), earliestBirthday('vesh:one')]).toEqual([0, 0]);
  // Rounded down to 900. The later 1,000 replaces the wallet's own birthday but not the address's,
  // because it is not earlier.
  setBirthday(900.7, 'vesh:one');
  setBirthday(1_000, 'vesh:one');
  expect([walletBirthday(), addressBirthday('vesh:one'), earliestBirthday('vesh:one')]).toEqual([1_000, 900, 900]);
  upsertWallet(B, 'vesh:one');
  setBirthday(800, undefined, B);
  // The address now comes from the cached status. The candidates are 1,000 for A, 850 from the
  // status, 900 for the address and 800 for B, which has the same address.
  cacheStatus({ has_wallet: true, address: 'vesh:one', birthday: 850 });
  expect([tokenBirthday(B), earliestBirthday()]).toEqual([800, 800]);
});

// Well formed means a key, or 12 to 24 words of letters alone: 24 pass, while 11, 25 and a word
// with a digit do not. The last column says merely that the text is no key, so even an empty one
// counts as a phrase.
test.for([
  [KEY.toUpperCase(), true, false],
  [` ${PHRASE}\n`, true, true],
  [`${PHRASE} ${PHRASE}`, true, true],
  [PHRASE.replace(' about', ''), false, true],
  [`${PHRASE} ${PHRASE} more`, false, true],
  [PHRASE.replace('about', 'ab0ut'), false, true],
  ['', false, true],
] as const)('%s: well formed %s, a phrase %s', ([text, isWellFormed, isPhrase]) => {
  expect([isSeedText(text), isMnemonicSeed(text)]).toEqual([isWellFormed, isPhrase]);
});

// Just the exact prefix "veshtest:" means testnet; whatever else an address starts with falls to
// mainnet.
test('an address says its network', () => {
  expect(['veshtest:q', 'vesh:q', 'torvanetest:q'].map(networkOfAddress)).toEqual(['testnet', 'mainnet', 'mainnet']);
});
