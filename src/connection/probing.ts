// Tests a wallet service that somebody typed in, before the app goes over to it. Nothing is stored here.
import '../i18n/en/modules';
import { t } from '../i18n/translate';
import { callHost } from '../platform/desktopHost';
import { isDesktop, isInstalledApp } from '../platform/platformKind';
import { parseUrl } from '../platform/parseUrl';
import { WALLETD_PORT } from '../platform/ports';
import { isOnionUrl } from '../platform/privacyMode';
import { inTime } from './inTime';
import { fetchPrivately, isPrivateHost } from './privateHosts';
import { TimeLimit } from './timeLimit';
import { credentials, isGood, walletdCall } from './transport';
import { messageOf, WalletdUnauthorizedError } from './walletdErrors';
import { ensureWalletToken } from './walletTokens';

interface TestOptions {
  /** Of a wallet that is not active yet. */
  walletToken?: string | undefined;
  /** With Tor for everything, a public service is out of reach, unless the user is leaving Tor for it. */
  leavesTor?: boolean;
}

/** Gives the address that works. `timeoutMs` is for each request. */
export async function connectWalletd(
  address: string,
  bearer = '',
  timeoutMs = 5_000,
  { walletToken = ensureWalletToken(), leavesTor = false }: TestOptions = {},
): Promise<string> {
  const candidates = candidateServiceUrls(address);
  if (candidates.length === 0) throw new Error(t('api.enterValidAddress'));
  const probe = (url: string, path: string, headers: Record<string, string>) =>
    probeRequest({ url, path, headers, timeoutMs, walletToken, leavesTor });

  const failures: string[] = [];
  for (const url of candidates) {
    const reason = httpsRuleError(url) ?? (await healthError(() => probe(url, '/health', {})));
    if (reason !== undefined) {
      failures.push(t('api.triedFailure', { url, reason }));
      continue;
    }
    const status = await probe(url, '/api/status', credentials(walletToken, bearer.trim())).catch((error) => {
      throw new Error(t('api.refusedApiRequest', { url, reason: messageOf(error) }), { cause: error });
    });
    if (status === 401 || status === 403) throw new WalletdUnauthorizedError(url);
    if (!isGood(status)) throw new Error(t('api.serviceAnswered', { url, status }));
    return url;
  }
  throw new Error(t('api.couldNotReach', { failures: failures.join('; ') }));
}

/** Every wallet service says that it is there, without asking who wants to know. */
async function healthError(probe: () => Promise<number>): Promise<string | undefined> {
  try {
    const status = await probe();
    return isGood(status) ? undefined : t('api.answeredOnHealth', { status });
  } catch (error) {
    return messageOf(error);
  }
}

/** Browsers keep a page that came by https from plain http; the user gets to know why. */
function httpsRuleError(url: string): string | undefined {
  if (isInstalledApp() || isOnionUrl(url)) return undefined;
  const protocol = parseUrl(url)?.protocol;
  if (!protocol) return t('api.enterValidHttpsUrl');
  return protocol === 'https:' ? undefined : t('api.httpsOnly');
}

interface Probe {
  url: string;
  path: string;
  headers: Record<string, string>;
  timeoutMs: number;
  /** For the desktop host, which makes its own headers. */
  walletToken: string;
  leavesTor: boolean;
}

/** Gives the status of the answer. The desktop host also tries public services while Tor is on: that is how one leaves it. */
async function probeRequest({ url, path, headers, timeoutMs, walletToken, leavesTor }: Probe): Promise<number> {
  if (isDesktop()) {
    const request = { method: 'GET', path, body: null, walletToken, timeoutMs, base: url };
    return (await inTime(callHost('wallet_api_request', request), timeoutMs)).status;
  }
  const limit = new TimeLimit(timeoutMs);
  try {
    return (await fetchPrivately(url + path, { headers, signal: limit.signal }, leavesTor)).status;
  } catch (error) {
    if (limit.signal.aborted) throw new Error(t('api.timedOutAfter', { secs: Math.round(timeoutMs / 1_000) }), { cause: error });
    throw error;
  } finally {
    limit.stop();
  }
}

/** Keeps another wallet warm on the current service. False for any failure. */
export async function pingWallet(walletToken: string, timeoutMs = 20_000): Promise<boolean> {
  return walletdCall({ method: 'GET', path: '/api/status', timeoutMs, walletToken }).then(
    () => true,
    () => false,
  );
}

/** What somebody may mean by an address, in the order in which it is to be tried. */
export function candidateServiceUrls(text: string): string[] {
  const typed = withoutSlashes(text);
  if (!typed) return [];
  if (hasScheme(typed)) return [typed];
  if (isOnionUrl(typed)) {
    const { host, path } = partsOf(typed);
    const url = `http://${typed}`;
    return hasPort(host) ? [url] : [url, `http://${host}:${WALLETD_PORT}${path}`];
  }
  const url = normalizeServiceAddress(typed);
  if (!isInstalledApp()) return url ? [url] : [];
  const host = parseUrl(url)?.hostname;
  if (host === undefined) return [];
  const secure = url.replace(/^http:/, 'https:');
  return isPrivateHost(host) ? [secure.replace(/^https:/, 'http:'), secure] : [secure];
}

/** The one URL that an address most likely means; "" when it is malformed. */
export function normalizeServiceAddress(text: string): string {
  const typed = withoutSlashes(text);
  if (!typed || hasScheme(typed)) return typed;
  if (isOnionUrl(typed)) return `http://${typed}`;

  const { host, path } = partsOf(typed);
  if (host.startsWith('[') && !/^\[[^\]]+\](?::\d+)?$/.test(host)) return '';
  const isLan = isInstalledApp() && isPrivateHost(hostOfAddress(host));
  const address = isBareIPv6(host) ? `[${host}]` : host;
  const port = isLan && !hasPort(address) ? `:${WALLETD_PORT}` : '';
  return `${isLan ? 'http' : 'https'}://${address}${port}${path}`;
}

/** Without its port. */
function hostOfAddress(host: string): string {
  if (isBareIPv6(host)) return host;
  return host.startsWith('[') ? host.slice(1, host.indexOf(']')) : host.split(':')[0]!;
}

const withoutSlashes = (text: string) => text.trim().replace(/\/+$/, '');
const hasScheme = (text: string) => /^https?:\/\//i.test(text);
const hasPort = (host: string) => /:\d+$/.test(host);
const isBareIPv6 = (host: string) => !host.startsWith('[') && host.split(':').length > 2;

function partsOf(address: string): { host: string; path: string } {
  const end = address.indexOf('/');
  return end < 0 ? { host: address, path: '' } : { host: address.slice(0, end), path: address.slice(end) };
}
