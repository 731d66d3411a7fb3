// A computer that serves the wallet shows this link as a QR code, so that a phone can connect to it.
import { parseUrl } from '../platform/parseUrl';

export interface PairingLink {
  /** Scheme, host and port. */
  url: string;
  /** The service's credential, "" for none. */
  accessToken: string;
  /** The wallet to use there, "" for this device's own. */
  walletToken: string;
  network: string;
}

const SCHEME = /^vesh\+(https?):\/\//i;
const TOKEN = /^[a-z0-9]{16,128}$/i;

export function isPairingLink(text: string): boolean {
  return SCHEME.test(text.trim());
}

export function parsePairingLink(text: string): PairingLink | undefined {
  const scheme = SCHEME.exec(text.trim())?.[1]?.toLowerCase();
  if (!scheme) return undefined;
  const link = parseUrl(text.trim().replace(SCHEME, `${scheme}://`));
  if (!link?.host) return undefined;
  const said = new URLSearchParams(link.hash.slice(1));
  const read = (name: string) => said.get(name)?.trim() ?? '';
  const [accessToken, walletToken, network] = [read('token'), read('wallet'), read('net') || 'mainnet'];
  const isWhole = [accessToken, walletToken].every((token) => !token || TOKEN.test(token)) && /^[a-z0-9-]{1,20}$/i.test(network);
  return isWhole ? { url: `${scheme}://${link.host}`, accessToken, walletToken, network } : undefined;
}
