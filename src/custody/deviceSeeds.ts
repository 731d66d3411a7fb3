// Which key on this device signs for which wallet. A seed is a spending key of 64 hexadecimal digits, or a recovery
// phrase, which stands for its first account.
import { listWallets } from '../connection/walletRegistry';
import { activeWalletToken, isGone } from '../connection/walletTokens';
import type { Network } from '../ledger/keys';
import { isDesktop } from '../platform/platformKind';
import { getDeviceMnemonic, getWalletAccount, hasDeviceMnemonic, setWalletAccount } from './accounts';
import { earliest, setBirthday, tokenBirthday } from './birthdays';
import { isSame, MNEMONIC, parkKey, putKey, type WalletKey } from './keyStorage';
import { accountAddress, accountSeedHex, addressFromSeed, ensureSigner, isSeedHex } from './signer';
import { appLockShut, changeKeys, changeKeysUnlessLocked, hasUnreadKeys, onAppLock, readKeys } from './vault';

/** This device has no key for the wallet: ask the user for the recovery phrase. */
export class SeedRequiredError extends Error {
  override readonly name = 'SeedRequiredError';
}

/** What signs for one address. */
export interface AddressKey {
  /** The key; for the first account of a phrase, the phrase itself. */
  keyHex: string;
  /** Undefined for a key that came without a phrase. */
  account: number | undefined;
}

const ACCOUNT_SEARCH_LIMIT = 20;

const currentWallet = (): WalletKey => activeWalletToken() ?? 'default';

/** "" when there is none, or when it cannot be read while the app is locked. */
export function getDeviceSeed(): string {
  return readKeys().get(currentWallet()) ?? '';
}

/**
 * What other keys are derived from, such as the chat's. The first account of a phrase lies here as the phrase where it was
 * brought back, and as its key where it was made: both must give the same.
 */
export async function rootSeed(token: string = currentWallet()): Promise<string> {
  const keys = readKeys(); // at once: they may be about to go
  const [seed = '', phrase] = [keys.get(token), keys.get(MNEMONIC)];
  const isFirst = phrase !== undefined && isSeedHex(seed) && (await accountSeedHex(phrase, 0)) === seed;
  return isFirst ? phrase : seed;
}

/** For the current wallet. Sealing takes a moment: wait for it before the page is left. Fails when storage refuses. */
export async function setDeviceSeed(seed: string): Promise<void> {
  const wallet = currentWallet();
  if (seed.trim()) await changeKeys((keys) => putKey(keys, wallet, seed));
}

/** For the current wallet, or the one whose token is given. True once it is stored, also when the app was locked meanwhile. */
export async function storeDeviceSeed(seed: string, token: string = currentWallet()): Promise<boolean> {
  if (!seed.trim()) return false;
  try {
    await changeKeys((keys) => {
      if (isGone(token)) throw new Error('Another tab has removed this wallet.');
      putKey(keys, token, seed);
    });
    return true;
  } catch {
    return false;
  }
}

/** Puts a key aside that is not this wallet's. It stays on the device, for whichever wallet it belongs to. */
export async function parkStraySeed(token: string, seed: string): Promise<boolean> {
  try {
    await changeKeys((keys) => {
      parkKey(keys, token, seed);
      if (isSame(keys.get(token) ?? '', seed)) keys.delete(token);
    });
    return true;
  } catch {
    return false;
  }
}

/** Erases the wallet's key, but none that was put aside for it. */
export async function forgetDeviceSeed(token: string): Promise<void> {
  await changeKeys((keys) => void keys.delete(token));
}

/** The key that signs for the address, wherever on this device it lies; without an address, the current wallet's. */
export async function resolveDeviceSeed(address?: string): Promise<string> {
  const wallet = currentWallet();
  const seed = getDeviceSeed();
  if (seed && (!address || (await seedMatchesAddress(seed, address)))) return seed;
  if (address) {
    const found = await findSeedForAddress(address);
    if (found) {
      await storeFoundKey(found, wallet);
      return found;
    }
    await ensureSigner(); // without it nothing can be found, and a phrase would not help
  }
  throw new SeedRequiredError();
}

/** Should that fail, it is found again next time. A wallet that was removed meanwhile must not get its key back. */
export async function storeFoundKey(key: string, wallet: WalletKey): Promise<void> {
  await changeKeysUnlessLocked((keys) => {
    const isHere = wallet === currentWallet() || listWallets().some(({ token }) => token === wallet);
    if (isHere) putKey(keys, wallet, key);
  }).catch(() => {});
}

/** Notes the wallet's birthday and account with it. "" when this device has none. */
export async function findSeedForAddress(address: string, wallet: WalletKey = currentWallet()): Promise<string> {
  const found = await searchDevice(address);
  if (!found) return '';
  const birthday = found.wallet ? tokenBirthday(found.wallet) : 0;
  if (birthday > 0) setBirthday(earliest([birthday, tokenBirthday(wallet)]), address, wallet);
  const account = found.account ?? getWalletAccount(found.wallet ?? '');
  if (account !== undefined) setWalletAccount(wallet, account);
  return found.seed;
}

interface FoundSeed {
  seed: string;
  /** Which it was found under, or which account of this device's phrase it is. */
  wallet?: WalletKey;
  account?: number;
}

/** What of all that this device has signs for the address. */
export async function searchDevice(address: string): Promise<FoundSeed | undefined> {
  const network = networkOfAddress(address);
  for (const [seed, wallet] of candidateDeviceSeeds()) {
    const itsAddress = await addressFromSeed(seed, network).catch(() => undefined); // damaged: the next one may do
    if (itsAddress === address) return { seed, wallet };
  }
  const mnemonic = getDeviceMnemonic();
  const account = mnemonic ? await findAccountIndex(mnemonic, address) : undefined;
  if (account === undefined) return undefined;
  return { seed: account === 0 ? mnemonic : await accountSeedHex(mnemonic, account), account };
}

/** Every seed that can be read, with the wallet that it was first found under. */
export function candidateDeviceSeeds(): Map<string, WalletKey> {
  const seeds = new Map<string, WalletKey>();
  for (const [wallet, text] of readKeys()) {
    const seed = text.trim();
    if (wallet !== MNEMONIC && isSeedText(seed) && !seeds.has(seed)) seeds.set(seed, wallet);
  }
  return seeds;
}

/** Undefined when it cannot be told. */
export async function deviceHasKeyFor(address: string): Promise<boolean | undefined> {
  if (!address) return undefined;
  const seeds = [...candidateDeviceSeeds().keys()];
  // Accounts of the phrase, sealed keys and those of the desktop host are not among them.
  if (seeds.length === 0) return hasDeviceMnemonic() || hasUnreadKeys() || isDesktop() ? undefined : false;
  let answer: boolean | undefined = false;
  for (const seed of seeds) {
    const owns = await seedMatchesAddress(seed, address);
    if (owns) return true;
    if (owns === undefined) answer = undefined;
  }
  return answer;
}

/** What the user must write down to have the current wallet again. */
export async function recoverySecretFor(address?: string): Promise<string> {
  const mnemonic = getDeviceMnemonic();
  const isAccount = mnemonic && getWalletAccount(currentWallet()) !== undefined;
  if (isAccount && (!address || (await findAccountIndex(mnemonic, address)) !== undefined)) return mnemonic;
  return resolveDeviceSeed(address);
}

/** Screens ask for the same wallet again and again, and each answer costs up to twenty derivations. */
const ownership = new Map<string, boolean>();
onAppLock(() => ownership.clear());

/** Undefined when the signer failed. */
export async function seedMatchesAddress(seed: string, address: string): Promise<boolean | undefined> {
  const question = `${address}\n${seed.trim()}`;
  const known = ownership.get(question);
  if (known !== undefined) return known;
  try {
    const owns = (await resolveKeyForAddress(seed, address)) !== undefined;
    if (!appLockShut()) ownership.set(question, owns);
    return owns;
  } catch {
    return undefined;
  }
}

/** What of a key or phrase signs for the address; nothing when it belongs to another wallet. */
export async function resolveKeyForAddress(text: string, address: string): Promise<AddressKey | undefined> {
  const seed = text.trim();
  const network = networkOfAddress(address);
  if (isSeedHex(seed)) {
    return (await addressFromSeed(seed, network)) === address ? { keyHex: seed, account: undefined } : undefined;
  }
  const account = await searchAccounts(seed, address, ACCOUNT_SEARCH_LIMIT);
  if (account === undefined) return undefined;
  return { keyHex: account === 0 ? seed : await accountSeedHex(seed, account), account };
}

/** Undefined, too, when the signer failed. */
export async function findAccountIndex(
  mnemonic: string,
  address: string,
  limit = ACCOUNT_SEARCH_LIMIT,
): Promise<number | undefined> {
  return searchAccounts(mnemonic, address, limit).catch(() => undefined);
}

async function searchAccounts(mnemonic: string, address: string, limit: number): Promise<number | undefined> {
  // Those noted with the address come first: they may lie behind the ones that are searched.
  const noted = listWallets().flatMap((wallet) => (wallet.address === address ? (getWalletAccount(wallet.token) ?? []) : []));
  for (const account of new Set([...noted, ...Array(limit).keys()])) {
    if ((await accountAddress(mnemonic, networkOfAddress(address), account)) === address) return account;
  }
  return undefined;
}

export function isSeedText(text: string): boolean {
  const words = text.trim().split(/\s+/);
  return isSeedHex(text) || (words.length >= 12 && words.length <= 24 && words.every((word) => /^[a-z]+$/i.test(word)));
}

export function isMnemonicSeed(text: string): boolean {
  return !isSeedHex(text);
}

export function networkOfAddress(address: string): Network {
  return address.startsWith('veshtest:') ? 'testnet' : 'mainnet';
}
