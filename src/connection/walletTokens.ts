// A wallet's token names it on its wallet service, and whoever has the token can read the wallet there.
import { secretHex } from '../platform/random';
import { getStored, removeStored, setStored } from '../platform/storage';
import { isRemovedWallet, reviveWalletToken } from './removedWallets';
import { noteUnusedToken, noteUsedTokens } from './unusedTokens';
import { announceWallets } from './walletChanges';

const KEY = 'wallet_token';

/** The wallet in use. */
export function activeWalletToken(): string | undefined {
  return getStored(KEY) || undefined;
}

/** Another tab has removed this wallet, which was in use here a moment ago. Nothing of it may be stored any more. */
export const isGone = (token: string) => isRemovedWallet(token) && activeWalletToken() !== token;

/** The first request of a new device makes its token. */
export function ensureWalletToken(): string {
  const token = activeWalletToken();
  if (token) return token;
  const made = unusedWalletToken();
  setActiveWalletToken(made);
  return made;
}

/** Where a wallet's own things lie in storage. Those of a device without any token lie under "default". */
export function walletKey(prefix: string, token = activeWalletToken()): string {
  return prefix + (token || 'default');
}

/**
 * Makes a token from a pairing link or a host the active one. Gives it as it is known from now on, or nothing when it
 * is none.
 */
export function adoptWalletToken(text: string): string | undefined {
  const typed = text.trim();
  const token = /^[0-9a-f]+$/i.test(typed) ? typed.toLowerCase() : typed;
  if (!isWalletToken(token)) return undefined;
  noteUsedTokens([token]);
  setActiveWalletToken(token);
  reviveWalletToken(token);
  return token;
}

export function isWalletToken(text: string): boolean {
  return /^[0-9a-z]{16,128}$/i.test(text);
}

export function setActiveWalletToken(token: string): void {
  setStored(KEY, token);
  announceWallets();
}

export function forgetActiveWalletToken(): void {
  removeStored(KEY);
  announceWallets();
}

/** Fails without a cryptographic source: a token that can be guessed shows the wallet to strangers. */
export const newWalletToken = () => secretHex(16);

/** For a wallet that is still to be made, or brought back. */
export function unusedWalletToken(): string {
  const token = newWalletToken();
  noteUnusedToken(token);
  return token;
}
