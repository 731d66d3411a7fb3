// Takes a wallet off this device, with all that is known of it.
import { forgetDesktopWallet } from '../connection/desktopConfig';
import { createWallet, listWallets, removeWallet, selectWallet, upsertWallet } from '../connection/walletRegistry';
import { activeWalletToken } from '../connection/walletTokens';
import { getWalletAccount, removeDeviceMnemonic } from '../custody/accounts';
import { getBackupPending } from '../custody/backupPending';
import { findSeedForAddress, seedMatchesAddress } from '../custody/deviceSeeds';
import { putKey } from '../custody/keyStorage';
import { ensureSigner } from '../custody/signer';
import { AppLocked, appLockShut, changeKeysUnlessLocked, dropVaultWallet, hasUnreadKeys, readKeys } from '../custody/vault';
import { isDesktop } from '../platform/platformKind';
import { wipeWalletState } from './walletWipe';
import { loadViewKey } from './watchOnly';

/**
 * The first one that remains is in use afterwards; the page is to be loaded again. The desktop host goes first, so that
 * a refusal there keeps the wallet whole.
 */
export async function eraseWallet(token: string): Promise<void> {
  if (isDesktop()) await forgetDesktopWallet(token);
  await leaveKeysOfOthers(token);
  const others = listWallets().filter((other) => other.token !== token);
  const next = others.find(({ address }) => address) ?? others[0]; // rather than one that was never made
  // The phrase goes with its last account, and never with a wallet that was none.
  const isAccount = (wallet: { token: string }) => getWalletAccount(wallet.token) !== undefined;
  const takesPhrase = isAccount({ token }) && !others.some(isAccount);

  // Vault and databases take their time, and the page may be left meanwhile: by then no key may lie in the clear, and
  // another wallet is in use.
  const wiped = wipeWalletState(token);
  const phraseGone = takesPhrase ? removeDeviceMnemonic() : undefined;
  if (next) selectWallet(next.token);
  await dropVaultWallet(token);
  await phraseGone;
  removeWallet(token);
  await wiped;
}

/** Makes another wallet the current one, a new one without a token. The page is to be loaded again. */
export function changeWallet(token?: string): void {
  const former = activeWalletToken();
  // While it is just being made it isn't listed, and would be out of reach with all its keys.
  if (former) upsertWallet(former);
  dropUnusedWallet(former);
  if (token) selectWallet(token);
  else createWallet();
}

/** A wallet that was added, and never made, need not stay in the list when another one is chosen. */
export function dropUnusedWallet(token = ''): void {
  if (isUnusedWallet(token) && listWallets().some((wallet) => wallet.token === token)) removeWallet(token);
}

export function isUnusedWallet(token = ''): boolean {
  const known = listWallets().find((wallet) => wallet.token === token);
  const isSomebodys = known?.address || known?.base || loadViewKey(token) || getBackupPending(token);
  return !isSomebodys && !readKeys().has(token) && !hasUnreadKeys();
}

/**
 * What signs for another wallet may lie here alone: put aside, as an account of the phrase, or because both are the same
 * wallet. Fails when it cannot be kept.
 */
async function leaveKeysOfOthers(leaving: string): Promise<void> {
  for (const { token, address } of listWallets()) {
    if (token === leaving || !address || loadViewKey(token)) continue; // a view-only wallet stays one
    const own = readKeys().get(token);
    if (own && (await seedMatchesAddress(own, address)) !== false) continue;
    await ensureSigner(); // without it none is found
    const key = await findSeedForAddress(address, token);
    if (key) await changeKeysUnlessLocked((keys) => putKey(keys, token, key));
  }
  if (appLockShut()) throw new AppLocked(); // some were out of reach by then
}
