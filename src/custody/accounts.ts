// The recovery phrase of this device, and which of its accounts each wallet is.
import { listWallets } from '../connection/walletRegistry';
import { isGone } from '../connection/walletTokens';
import { getStored, removeStored, setStored, storedKeys } from '../platform/storage';
import type { AddressKey } from './deviceSeeds';
import { MNEMONIC, putKey } from './keyStorage';
import { isValidMnemonic } from './signer';
import { appLockShut, changeKeys, eraseKeys, readKeys } from './vault';

/** "" when there is none, or when it cannot be read while the app is locked. */
export function getDeviceMnemonic(): string {
  return readKeys().get(MNEMONIC) ?? '';
}

export function hasDeviceMnemonic(): boolean {
  return getDeviceMnemonic() !== '';
}

/** True once it is stored. */
export async function setDeviceMnemonic(mnemonic: string): Promise<boolean> {
  const text = mnemonic.trim();
  if (!text) return false;
  try {
    await changeKeys((keys) => putKey(keys, MNEMONIC, text));
    return true;
  } catch {
    return false;
  }
}

export function removeDeviceMnemonic(): Promise<void> {
  return eraseKeys((name) => name === MNEMONIC, forgetAccountNumbers);
}

/** When the phrase goes. Accounts of the next one are counted anew: whoever restores it elsewhere finds them in order. */
export function forgetAccountNumbers(): void {
  removeStored(HIGHEST);
}

/**
 * The first phrase that comes to this device is the one that further accounts are made from, for as long as a wallet other
 * than this one is an account of it: after that, maybe nobody has it any more.
 */
export async function adoptDeviceMnemonic(token: string, seed: string, account = 0): Promise<void> {
  const phrase = seed.trim();
  const isSettled = () => hasDeviceMnemonic() && (isOfDevice(phrase) || hasOtherAccounts(token));
  if (!token || !phrase || isSettled() || !(await isValidMnemonic(phrase))) return;
  await changeKeys((keys) => {
    // Nobody can tell whether there is one while the app is locked.
    if (appLockShut() || isSettled() || isGone(token)) return;
    putKey(keys, MNEMONIC, phrase);
    // By the time that it is stored: a page that ended in between would leave a phrase that goes with no wallet.
    forgetAccountNumbers();
    setWalletAccount(token, account);
  });
}

/** After the user has typed the phrase or key of a wallet, and `key` is what it holds for the wallet's address. */
export async function rememberWalletAccount(token: string, typed: string, { account }: AddressKey): Promise<void> {
  if (account === undefined) {
    clearWalletAccount(token);
    return;
  }
  await adoptDeviceMnemonic(token, typed, account).catch(() => {}); // it only matters for further accounts
  if (isGone(token)) return;
  if (appLockShut()) return; // nobody can tell whether it is one of this device's phrase: what was known stays
  if (!hasDeviceMnemonic() || isOfDevice(typed)) setWalletAccount(token, account);
  else clearWalletAccount(token);
}

const isOfDevice = (phrase: string) => tidy(getDeviceMnemonic()) === tidy(phrase);
const tidy = (phrase: string) => phrase.trim().toLowerCase().split(/\s+/).join(' ');

const ACCOUNT = 'wallet_account_';
const HIGHEST = 'account_high_water';

const hasOtherAccounts = (token: string) => storedKeys(ACCOUNT).some((key) => key !== ACCOUNT + token);

/** Undefined for a wallet that is no account of this device's phrase. */
export function getWalletAccount(token: string): number | undefined {
  return wholeNumber(getStored(ACCOUNT + token));
}

/** The first one comes with its phrase: whoever has just typed it finds all others again, also those that were removed here. */
export function setWalletAccount(token: string, account: number): void {
  if (account === 0 || account > highestAccount()) setStored(HIGHEST, String(account));
  setStored(ACCOUNT + token, String(account));
}

export function clearWalletAccount(token: string): void {
  removeStored(ACCOUNT + token);
}

/** One that no wallet has or had: a removed wallet's account is not given out again, unless the phrase is typed anew. */
export function nextAccountIndex(): number {
  let account = highestAccount() + 1;
  while (isTaken(account)) account += 1;
  return account;
}

const isTaken = (account: number) => listWallets().some(({ token }) => getWalletAccount(token) === account);

const highestAccount = () => wholeNumber(getStored(HIGHEST)) ?? -1;

function wholeNumber(text: string | undefined): number | undefined {
  return text !== undefined && /^\d+$/.test(text) ? Number(text) : undefined;
}
