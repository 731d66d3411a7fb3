// The wallets that this device knows.
import { useSyncExternalStore } from 'react';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { getStored, removeStored, setStored } from '../platform/storage';
import { fieldsOf, listOf, storedValue } from '../platform/storedValue';
import { hideWallet, isRemovedWallet, removedWallets } from './removedWallets';
import { announceWallets, onWalletsChange } from './walletChanges';
import { normalizeBase } from './walletdBase';
import { noteUsedTokens } from './unusedTokens';
import { activeWalletToken, isWalletToken, setActiveWalletToken, unusedWalletToken } from './walletTokens';

export interface WalletRegistryEntry {
  token: string;
  label: string;
  /** Once a status has told it. */
  address?: string;
  /** The wallet service that answered for it. */
  base?: string;
}

type Wallets = readonly WalletRegistryEntry[];

const PREVIOUS_KEY = 'wallet_prev_token';

const registry = storedValue<Wallets>({ key: 'wallets_v1', read: (stored) => listOf(stored).flatMap(readEntry) });

function readEntry(stored: unknown, place: number): WalletRegistryEntry[] {
  const { token, label, address, base } = fieldsOf(stored);
  if (typeof token !== 'string' || !token) return [];
  return [
    {
      token,
      // A wallet must not leave the list because its name is lost.
      label: typeof label === 'string' ? label : defaultLabel(place + 1),
      ...(typeof address === 'string' && address && { address }),
      ...(typeof base === 'string' && base && { base }),
    },
  ];
}

let shown: { all: Wallets; removed: readonly string[]; wallets: Wallets } | undefined;

/** The same array until something changes. */
export function listWallets(): Wallets {
  const all = registry.get();
  const removed = removedWallets();
  if (shown?.all !== all || shown.removed !== removed) {
    shown = { all, removed, wallets: all.filter(({ token }) => !isRemovedWallet(token)) };
  }
  return shown.wallets;
}

/** Removed ones too: what the device still keeps of them is found through here. */
export const everyKnownWallet = registry.get;

/** For hiding them in logs, where some are written in small letters. */
export function knownWalletTokens(): string[] {
  const tokens = [activeWalletToken() ?? '', ...registry.get().map(({ token }) => token)];
  const spellings = tokens.flatMap((token) => [token.trim(), token.trim().toLowerCase()]);
  return [...new Set(spellings)].filter(isWalletToken);
}

export function useWallets(): Wallets {
  return useSyncExternalStore(onWalletsChange, listWallets);
}

export function saveWallets(wallets: Wallets): void {
  registry.set(wallets);
  announceWallets();
}

/** A new wallet on the wallet service in use; gives its token. */
export function createWallet(select = true): string {
  const token = unusedWalletToken();
  const wallets = registry.get();
  saveWallets([...wallets, { token, label: defaultLabel(nextWalletNumber(wallets)) }]);
  if (select) selectWallet(token);
  return token;
}

/**
 * What a status has told about a wallet. Called with each of them, so it writes only what is new. Of a removed wallet that
 * still answers nothing comes back, least of all its token.
 */
export function upsertWallet(token: string, address?: string, base?: string): void {
  if (isRemovedWallet(token)) return;
  const told = { ...(address && { address }), ...(normalizeBase(base) && { base: normalizeBase(base) }) };
  const wallets = registry.get();
  const known = wallets.find((wallet) => wallet.token === token);
  if (!known) {
    saveWallets([...wallets, { token, label: defaultLabel(nextWalletNumber(wallets)), ...told }]);
    return;
  }
  const { address: nextAddress, base: nextBase } = { ...known, ...told };
  if (nextAddress !== known.address || nextBase !== known.base) change(token, told);
}

/** A blank name changes nothing. */
export function setWalletLabel(token: string, label: string): void {
  if (label.trim()) change(token, { label: label.trim() });
}

function change(token: string, changes: Partial<WalletRegistryEntry>): void {
  saveWallets(registry.get().map((wallet) => (wallet.token === token ? { ...wallet, ...changes } : wallet)));
}

export function removeWallet(token: string): void {
  hideWallet(token);
  noteUsedTokens([token]);
  if (previousWalletToken() === token) removeStored(PREVIOUS_KEY);
  saveWallets(registry.get().filter((wallet) => wallet.token !== token));
}

export function selectWallet(token: string): void {
  const previous = activeWalletToken();
  if (previous && previous !== token && !isRemovedWallet(previous)) setStored(PREVIOUS_KEY, previous);
  setActiveWalletToken(token);
}

/** The one in use before the last switch. */
export function previousWalletToken(): string | undefined {
  return getStored(PREVIOUS_KEY) || undefined;
}

const defaultLabel = (n: number) => t('wallets.defaultLabel', { n });

/** Above every number in use, so that no two wallets get the same name. */
export function nextWalletNumber(wallets: Wallets): number {
  const used = wallets.map(({ label }) => Number(/\d+/.exec(label)?.[0] ?? 0));
  return Math.max(wallets.length, ...used) + 1;
}
