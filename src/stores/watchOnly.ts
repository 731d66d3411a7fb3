// Wallets that this device can see, but not spend from: it holds their viewing key, and no seed.
import { browserWallet } from '../connection/browserWallet';
import { walletdApi } from '../connection/endpoints';
import { walletdBase } from '../connection/walletdBase';
import { selectWallet, upsertWallet } from '../connection/walletRegistry';
import { noteUsedTokens } from '../connection/unusedTokens';
import { activeWalletToken, newWalletToken, walletKey } from '../connection/walletTokens';
import { ForeignAddressError } from '../connection/walletdErrors';
import { setBirthday } from '../custody/birthdays';
import { getDeviceSeed } from '../custody/deviceSeeds';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import type { Network } from '../ledger/keys';
import { getStored, removeStored } from '../platform/storage';
import { isViewKey } from './links';

/** Blocks of a day. */
const DAY_DAA = 86_400;

/** Where a call takes a wallet's token, the active wallet is meant without one. */
const keyOf = (walletToken?: string) => walletKey('watch_fvk_', walletToken);

/** "" for none. */
export function loadViewKey(walletToken?: string): string {
  return getStored(keyOf(walletToken)) ?? '';
}

export function storeViewKey(text: string, walletToken?: string): void {
  if (!isViewKey(text)) throw new Error(t('watchonly.invalidViewKey'));
  noteUsedTokens([walletToken ?? activeWalletToken() ?? '']);
  // Fails when storage refuses: the wallet would be lost with the page.
  localStorage.setItem(keyOf(walletToken), text.trim().toLowerCase());
}

export function removeViewKey(): void {
  removeStored(keyOf());
}

export function isWatchOnlyWallet(): boolean {
  return loadViewKey() !== '' && !getDeviceSeed();
}

/** Makes it the current wallet and gives its address, or leaves everything as it was. */
export async function addWatchOnlyWallet(text: string, birthday = 0): Promise<string> {
  const key = text.trim().toLowerCase();
  const own = await Promise.all([addressOfViewKey(key, 'mainnet'), addressOfViewKey(key, 'testnet')]);
  // The engine in this browser finds its wallet by the seed.
  if (browserWallet()?.isOn()) throw new Error(t('browserEngine.notInBrowser'));

  const token = newWalletToken();
  const { daa_score: tip = 0 } = await walletdApi.status(token);
  // A day behind may be the service's fault. Of a start that no wallet can have yet, nothing is believed: from there on
  // it would look empty.
  const start = tip > 0 && birthday > tip + DAY_DAA ? 0 : birthday;
  const { address } = await walletdApi.watch(key, start, token);
  // Whoever pays this wallet would pay a stranger.
  if (!own.includes(address)) throw new ForeignAddressError();
  storeViewKey(key, token);
  setBirthday(start, address, token);
  upsertWallet(token, address, walletdBase());
  selectWallet(token);
  return address;
}

/** The address of the wallet that a viewing key sees. */
export async function addressOfViewKey(key: string, network: Network): Promise<string> {
  const [{ ledgerReady }, { addressOf, readViewKey }] = await Promise.all([import('../ledger/bytes'), import('../ledger/keys')]);
  await ledgerReady;
  try {
    return addressOf(readViewKey(key).self, network);
  } catch (error) {
    throw new Error(t('watchonly.invalidViewKey'), { cause: error });
  }
}
