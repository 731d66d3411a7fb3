// While the user wants Tor, the app talks to onion services and to the user's own network only.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { parseUrl } from '../platform/parseUrl';
import { isOnionUrl, isOpenNetwork, isPrivateIPv4 } from '../platform/privacyMode';

/** `fetch` for hosts that the user or a service may choose. `leavesTor`: the user is on the way to this one. */
export async function fetchPrivately(url: string, options: RequestInit, leavesTor = false): Promise<Response> {
  if (!leavesTor) assertPrivateReachable(url);
  // A redirect could lead the request, with the wallet's token, out to the open internet.
  const mayLeave = isOpenNetwork() && !isOnionUrl(url);
  return fetch(url, mayLeave ? options : { ...options, redirect: 'error' });
}

export function assertPrivateReachable(url: string): void {
  if (isOpenNetwork() || isOnionUrl(url)) return;
  const host = parseUrl(url)?.hostname ?? '';
  if (!isPrivateHost(host)) throw new Error(t('api.blockedByPrivacy', { host: host || url }));
}

/** Loopback, private or link-local. Names count for nothing: "10.example.org" may be anywhere. */
export function isPrivateHost(host: string): boolean {
  const name = host.replace(/^\[(.*)\]$/, '$1').toLowerCase();
  if (['localhost', '::1', '0:0:0:0:0:0:0:1'].includes(name)) return true;
  // With a leading zero, browsers read a number as octal.
  const ipv4 = /^(\d+)\.(\d+)\.\d+\.\d+$/.exec(name);
  if (ipv4) return !/\b0\d/.test(name) && isPrivateIPv4(Number(ipv4[1]), Number(ipv4[2]));
  return /^(?:f[cd][0-9a-f]{2}|fe80):/.test(name);
}
