// From which DAA score on a wallet can have coins: earlier blocks need not be scanned. 0 means unknown.
import { cachedStatus } from '../connection/statusCache';
import { listWallets } from '../connection/walletRegistry';
import { walletKey } from '../connection/walletTokens';
import { clock } from '../platform/clock';
import { getStored, setStored } from '../platform/storage';

const OF_WALLET = 'birthday_';
const OF_ADDRESS = 'birthday_addr_';

export function walletBirthday(): number {
  return read(walletKey(OF_WALLET));
}

export function tokenBirthday(token: string): number {
  return read(OF_WALLET + token);
}

export function addressBirthday(address: string): number {
  return read(OF_ADDRESS + address);
}

/** Of the current wallet unless another one's token is given. What is known of an address only ever gets earlier. */
export function setBirthday(birthday: number, address?: string, token?: string): void {
  const daa = Math.floor(birthday);
  if (!(daa > 0) || !Number.isFinite(daa)) return;
  setStored(walletKey(OF_WALLET, token), String(daa));
  const known = address ? addressBirthday(address) : daa;
  if (known === 0 || daa < known) setStored(OF_ADDRESS + address, String(daa));
}

/** The earliest that anything here says about the address, by default the current wallet's. */
export function earliestBirthday(address?: string): number {
  const status = cachedStatus();
  const of = address || status?.address;
  const sameAddress = listWallets().filter((wallet) => of && wallet.address === of);
  return earliest([
    walletBirthday(),
    status?.birthday ?? 0,
    of ? addressBirthday(of) : 0,
    ...sameAddress.map(({ token }) => tokenBirthday(token)),
  ]);
}

/** A known moment of the chain; since then one block a second. */
const KNOWN = { daa: 757_000, at: Date.UTC(2026, 7, 4, 8, 48, 22) };

export function estimateDaaScore(now = clock.now()): number {
  return Math.max(0, Math.floor(KNOWN.daa + (now - KNOWN.at) / 1_000));
}

/**
 * The end of the chain, as a service names it. One that lies would have wallets read from far ahead, and every honest
 * service would then show them empty.
 */
export const plausibleTip = (named: number, now = clock.now()) => Math.min(named, estimateDaaScore(now));

/** 0 when none is known. */
export function earliest(birthdays: readonly number[]): number {
  const known = birthdays.filter((birthday) => birthday > 0);
  return known.length > 0 ? Math.min(...known) : 0;
}

function read(key: string): number {
  const daa = Math.floor(Number(getStored(key)));
  return Number.isFinite(daa) && daa > 0 ? daa : 0;
}
