/*
 * Covers how a typed address becomes candidate URLs and how these are tried in turn until a wallet
 * service answers, first on /health and then on /api/status. Connection tests either reach a local
 * test network through an installed bridge or replace the bridge or fetch to fix the answer.
 * Bridges, the Tor setting and the troubles given to the network are shared state, so they are
 * cleared after each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Trouble } from '../../localnet/control';
import { type Call, listen, Troubles } from '../../localnet/http';
import { installBridge, type ShellKind } from '../../localnet/shell/page';
import { testNetwork } from '../../localnet/testNetwork';
import { replaceClock } from '../platform/clock';
import type { WalletApiRequest } from '../platform/desktopHostMessages';
import { removeStored, setStored } from '../platform/storage';
import { TestClock } from '../platform/testClock';
import { isPrivateHost } from './privateHosts';
import { candidateServiceUrls, connectWalletd, pingWallet } from './probing';
import { setWalletdBase } from './walletdBase';

const network = await testNetwork();
const { control } = network;
const service = `${network.browser}/daemon`;
afterEach(async () => {
  // A test that installs no bridge counts as a web page, so none may be left over from the one
  // before.
  globalThis.veshDesktop = undefined;
  globalThis.veshPhone = undefined;
  removeStored('wallet_embedded_tor');
  await control('clear', {});
});

const ONION = 'abcdefghijklmnop.onion';

// A typed scheme is kept as it is. Otherwise a web page gets https, while a shell tries http
// before https for a host of the own network and adds port 8501 if none was typed. An onion name
// gets http on the usual port and then on 8501, but a typed port leaves a single candidate. An
// empty list means that the text names no host.
test.for<[ShellKind | 'web', string, string[]]>([
  ['web', ' ', []],
  ['web', 'wallet.example/', ['https://wallet.example']],
  ['web', '192.168.1.20:8501', ['https://192.168.1.20:8501']],
  ['web', 'HTTP://192.168.1.20', ['HTTP://192.168.1.20']],
  ['web', 'fd00::1', ['https://[fd00::1]']],
  ['web', ONION, [`http://${ONION}`, `http://${ONION}:8501`]],
  ['web', `${ONION}:80`, [`http://${ONION}:80`]],
  ['android', 'wallet.example', ['https://wallet.example']],
  ['android', 'wallet.example:444/daemon', ['https://wallet.example:444/daemon']],
  ['android', '9.9.9.9', ['https://9.9.9.9']],
  ['android', '10.wallet.example', ['https://10.wallet.example']],
  ['android', '192.168.1.20', ['http://192.168.1.20:8501', 'https://192.168.1.20:8501']],
  ['desktop', '192.168.1.20:9000/daemon', ['http://192.168.1.20:9000/daemon', 'https://192.168.1.20:9000/daemon']],
  ['desktop', 'localhost', ['http://localhost:8501', 'https://localhost:8501']],
  ['desktop', 'FD00::1', ['http://[FD00::1]:8501', 'https://[FD00::1]:8501']],
  ['desktop', '[fe80::1]:9000', ['http://[fe80::1]:9000', 'https://[fe80::1]:9000']],
  ['desktop', '[fe80::1', []],
  ['desktop', '[fe80::1]x', []],
  ['desktop', 'my service', []],
])('on %s, "%s" may mean %o', ([platform, typed, urls]) => {
  if (platform !== 'web') installBridge(platform, '');
  expect(candidateServiceUrls(typed)).toEqual(urls);
});

// 172.31 and 172.32 lie on either side of the upper end of a private range. "fd.example" fails
// because an IPv6 prefix needs two more hex digits and a colon after "fd", as in "fd12:".
test.for([
  ['localhost', true],
  ['[::1]', true],
  ['127.0.0.1', true],
  ['172.31.0.1', true],
  ['172.32.0.1', false],
  ['169.254.1.1', true],
  ['10.example.org', false],
  ['192.168.evil.example', false],
  ['010.0.0.1', false], // 8.0.0.1 to a browser
  ['FD12::1', true],
  ['fd.example', false],
  ['', false],
] as const)('"%s" is a host of the own network: %s', ([host, isPrivate]) => {
  expect(isPrivateHost(host)).toBe(isPrivate);
});

describe.for(['android', 'desktop'] as const)('on %s', (shell) => {
  beforeEach(() => installBridge(shell, network[shell]));

  test('a service is tried as it is asked for', async () => {
    // The slash at the end is dropped from the address that is given back.
    expect(await connectWalletd(`${service}/`, 'secret')).toBe(service);
  });

  // The route decides the wording: trouble on /health means that no service was found, so the
  // message lists what was tried. Trouble on /api/status comes after a good /health, so the
  // service counts as reachable and the message tells what it refused.
  test.for<[string, Trouble, object]>([
    ['is no wallet service', { route: '/health', status: 404 }, { message: expect.stringMatching(/Tried http:.*: answered 404 on \/health$/) }],
    ['is out of reach', { route: '/health', cutAfter: 0 }, { message: expect.stringMatching(/^Could not reach a wallet service\. Tried http:/) }],
    ['breaks off', { route: '/api/status', cutAfter: 0 }, { message: expect.stringMatching(/is reachable but refused the wallet API request \(.+\)\.$/) }],
    ['is ill', { route: '/api/status', status: 500 }, { message: expect.stringMatching(/answered 500\.$/) }],
    ['refuses the token', { route: '/api/status', status: 403 }, { name: 'WalletdUnauthorizedError', message: expect.stringMatching('rejected the access token') }],
  ])('one that %s is told from others', async ([, trouble, failure]) => {
    await control('trouble', trouble);
    await expect(connectWalletd(service)).rejects.toMatchObject(failure);
  });

  test('another wallet is kept warm, or not', async () => {
    setWalletdBase(service);
    expect(await pingWallet('d'.repeat(32))).toBe(true);
    await control('trouble', { route: '/api/status', status: 500 });
    // A failure has to come back as false, not as a rejection: pingPreviousWallet clears its
    // running flag only after this call returns, and a flag left set would stop later pings.
    expect(await pingWallet('d'.repeat(32))).toBe(false);
  });
});

test('the health of a service is asked for by nobody in particular, its status by the wallet that is to go there', async () => {
  installBridge('android', network.android);
  const seen: unknown[] = [];
  // Notes the two credentials of each request. /health must carry neither, and the wallet token
  // must be the one passed in, not that of the wallet in use.
  const note = ({ path, headers }: Call) => {
    seen.push([path, headers['x-wallet-token'], headers.authorization]);
    return {};
  };
  const server = await listen(0, { 'GET /*': note }, new Troubles());
  // The spaces around the access token are trimmed before it goes into the Bearer header.
  expect(await connectWalletd(server.origin, ' secret ', 5_000, { walletToken: 'e'.repeat(32) })).toBe(server.origin);
  await server.close();
  expect(seen).toEqual([
    ['/health', undefined, undefined],
    ['/api/status', 'e'.repeat(32), 'Bearer secret'],
  ]);
});

test('the second address is tried when the first does not answer', async () => {
  const invoke = async (_: string, args?: object) => {
    // Throws a plain string, not an Error, and that text must still end up in the message. The
    // first candidate has no port and fails here, so the one on 8501 is reached; with ":80" typed
    // there is no second candidate to fall back on.
    if (!(args as WalletApiRequest).base!.endsWith(':8501')) throw 'no circuit';
    return { status: 200 };
  };
  vi.stubGlobal('veshDesktop', { invoke });
  expect(await connectWalletd(ONION)).toBe(`http://${ONION}:8501`);
  await expect(connectWalletd(`${ONION}:80`)).rejects.toThrow(`Tried http://${ONION}:80: no circuit`);
});

test.for([5_000, 20_000])('who does not answer within %d ms is given up', async (timeoutMs) => {
  installBridge('android', network.android);
  // Longer than both limits, so the answer cannot come before the timeout.
  await control('trouble', { route: '/health', delayMs: 60_000 });
  const time = new TestClock();
  const trying = connectWalletd(service, '', timeoutMs);
  // Started together, so that the rejection is already awaited when the test clock reaches the
  // limit; 5,000 ms reads as "5s" in the message.
  await Promise.all([time.pass(timeoutMs), expect(trying).rejects.toThrow(`timed out after ${timeoutMs / 1_000}s`)]);
  replaceClock();
});

test('a web page takes https only, and Tor keeps the app from public services', async () => {
  // No bridge is installed, so this is a web page, and the test service has an http address.
  await expect(connectWalletd(service)).rejects.toThrow(/Tried http:.*: The web wallet can connect only to an HTTPS wallet service/);
  await expect(connectWalletd('')).rejects.toThrow('Enter a valid wallet-service address.');
  setStored('wallet_embedded_tor', '1');
  await expect(connectWalletd('https://wallet.invalid')).rejects.toThrow('Blocked: wallet.invalid is not reachable privately');
  // The error "asked" proves that the request got as far as fetch: leavesTor lifts the block that
  // stopped the same address just before, although Tor is still chosen.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('asked')));
  await expect(connectWalletd('https://wallet.invalid', '', 5_000, { leavesTor: true })).rejects.toThrow('asked');
  vi.unstubAllGlobals();
});
