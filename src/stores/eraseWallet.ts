// Takes a wallet off this device, with all that is known of it.
import { forgetDesktopWallet } from '../connection/desktopConfig';
import { listWallets, removeWallet, selectWallet } from '../connection/walletRegistry';
import { getWalletAccount, removeDeviceMnemonic } from '../custody/accounts';
import { dropVaultMnemonic, dropVaultWallet } from '../custody/vault';
import { isDesktop } from '../platform/platformKind';
import { wipeWalletState } from './walletWipe';

/**
 * The first one that remains is in use afterwards; the page is to be loaded again. The desktop host goes first, so that
 * a refusal there keeps the wallet whole.
 */
export async function eraseWallet(token: string): Promise<void> {
  const isAccount = getWalletAccount(token) !== undefined;
  if (isDesktop()) await forgetDesktopWallet(token);
  await wipeWalletState(token);
  await dropVaultWallet(token);
  removeWallet(token);
  const others = listWallets();
  // The phrase goes with its last account, and never with a wallet that was none.
  if (isAccount && others.every((other) => getWalletAccount(other.token) === undefined)) {
    removeDeviceMnemonic();
    await dropVaultMnemonic();
  }
  if (others[0]) selectWallet(others[0].token);
}
