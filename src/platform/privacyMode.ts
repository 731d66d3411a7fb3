// Whether the app may reach hosts on the open internet at all.
import { getStored } from './storage';

/** "onion": the wallet service is an onion service. "tor-only": the user wants Tor for everything. */
export type NetworkPrivacyMode = 'onion' | 'tor-only' | 'open';

export function networkPrivacyMode(): NetworkPrivacyMode {
  if (onionServiceBase() !== undefined) return 'onion';
  return torOnlyChosen() ? 'tor-only' : 'open';
}

export function isOpenNetwork(): boolean {
  return networkPrivacyMode() === 'open';
}

export function torOnlyChosen(): boolean {
  return getStored('wallet_embedded_tor') === '1';
}

/** The wallet service's address without its "/daemon", when it is an onion service. */
export function onionServiceBase(): string | undefined {
  const base = getStored('walletd_base') ?? '';
  return isOnionUrl(base) ? base.trim().replace(/\/+$/, '').replace(/\/daemon$/, '') : undefined;
}

/** Where a feature finds its service: beside the onion service, on the open internet, or nowhere. */
export function privacyEndpoint(path: string, clearnetUrl: string): string | undefined {
  const mode = networkPrivacyMode();
  if (mode === 'onion') return `${onionServiceBase()}${path}`;
  return mode === 'open' ? clearnetUrl : undefined;
}

export function allowedByPrivacy(url: string): boolean {
  return isOpenNetwork() || isOnionUrl(url);
}

export function isOnionUrl(url: string): boolean {
  const text = url.trim().toLowerCase();
  if (!text) return false;
  // Some web views parse no host out of schemes they don't know, so it is read as https.
  const rest = text.replace(/^[a-z][a-z0-9+.-]*:\/\//, '');
  try {
    return new URL(`https://${rest}`).hostname.endsWith('.onion');
  } catch {
    return false;
  }
}

/** Whether an IPv4 address that begins with these two numbers is private, loopback or link-local. */
export function isPrivateIPv4(first: number, second: number): boolean {
  return (
    first === 10 ||
    first === 127 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 169 && second === 254)
  );
}
