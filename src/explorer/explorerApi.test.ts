import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { settings } from '../platform/settings';
import { getStored, removeStored, setStored } from '../platform/storage';
import { ExplorerUnavailableError, explorerApi, setExplorerBase } from './explorerApi';

const PUBLIC = 'https://wallet.example/chain';
const OWN = 'http://127.0.0.1:8080';

/** What was asked, and how each host answers. */
let asked: string[];
let answers: Record<string, () => Response>;
const isOwn = (url: string) => url.startsWith(OWN);

beforeEach(() => {
  settings.explorer = PUBLIC;
  asked = [];
  answers = {};
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url);
    return (answers[new URL(url).host] ?? (() => Response.json({})))();
  });
});
afterEach(() => {
  globalThis.veshDesktop = undefined;
  for (const key of ['wallet_embedded_tor', 'walletd_base', 'explorer_base']) removeStored(key);
});
afterAll(() => {
  settings.explorer = '';
});

const ONION = `http://${'a2'.repeat(28)}.onion`;

test.for<[string, { tor?: boolean; service?: string; own?: string }, string | undefined]>([
  ['the public one', {}, PUBLIC],
  ['none over Tor', { tor: true }, undefined],
  ['the one of an onion service, whatever else is set', { service: `${ONION}/daemon/`, own: OWN }, `${ONION}/chain`],
  ["the user's own, over Tor too", { tor: true, own: `${OWN}/ ` }, OWN],
  ["the user's own by its IPv6 address", { tor: true, own: 'http://[::1]:8080' }, 'http://[::1]:8080'],
  ['another one', { own: 'https://explorer.example//' }, 'https://explorer.example'],
  ['no other one over Tor', { tor: true, own: 'https://explorer.example' }, undefined],
  ['nobody whose name only looks like this machine', { tor: true, own: 'http://127.evil.example' }, undefined],
  ['nobody without a scheme over Tor', { tor: true, own: '127.0.0.1:8080' }, undefined],
])('asked is %s', async ([, { tor, service, own = '' }, base]) => {
  if (tor) setStored('wallet_embedded_tor', '1');
  if (service) setStored('walletd_base', service);
  setExplorerBase(own);
  const failure = await explorerApi.pulse().then(() => undefined, (error: unknown) => error);
  expect(failure instanceof ExplorerUnavailableError).toBe(base === undefined);
  expect(asked).toEqual(base ? [`${base}/info/pulse?window=15m`] : []);
});

test.for<[string, () => Response, string]>([
  ['a page of some server', () => new Response('<h1>Oops</h1>', { status: 500 }), 'Explorer returned an invalid response (500).'],
  ['a reason', () => Response.json({ error: 'There is no such block.' }, { status: 404 }), 'There is no such block.'],
  ['a status text', () => new Response('', { status: 503, statusText: 'Unavailable' }), 'Unavailable'],
  ['nothing', () => new Response('', { status: 503 }), 'Explorer request failed (503).'],
  ['an empty success', () => new Response(''), 'invalid response (/blocks/:id)'],
  ['another record', () => Response.json({ header: {}, verboseData: {} }), 'invalid response (/blocks/:id)'],
  ['no answer', () => Response.error(), 'Explorer request failed (0).'],
])('a block that is answered with %s', async ([, answer, message]) => {
  answers['wallet.example'] = answer;
  await expect(explorerApi.block('a/b')).rejects.toThrow(message);
  expect(asked).toEqual([`${PUBLIC}/blocks/a%2Fb`]);
});

describe('when the own explorer fails', () => {
  beforeEach(() => {
    setExplorerBase(OWN);
    answers['127.0.0.1:8080'] = () => new Response('', { status: 502 });
  });

  test('the public one answers, and after twelve times is asked at once', async () => {
    for (let times = 0; times < 11; times += 1) await explorerApi.blockdag();
    expect(getStored('explorer_base')).toBe(OWN);
    await explorerApi.blockdag();
    expect(getStored('explorer_base')).toBeUndefined();
    await explorerApi.blockdag();
    expect([asked.filter(isOwn).length, asked.length]).toEqual([12, 25]);
  });

  test('one good answer forgives it all earlier ones', async () => {
    for (let times = 0; times < 11; times += 1) await explorerApi.blockdag();
    const fails = answers['127.0.0.1:8080']!;
    answers['127.0.0.1:8080'] = () => Response.json({});
    await explorerApi.blockdag();
    answers['127.0.0.1:8080'] = fails;
    await explorerApi.blockdag();
    expect(getStored('explorer_base')).toBe(OWN);
  });

  test('nobody else is asked over Tor', async () => {
    setStored('wallet_embedded_tor', '1');
    await expect(explorerApi.blockdag()).rejects.toThrow('explorer-unavailable-on-tor');
    expect(asked.every(isOwn)).toBe(true);
  });

  test('a desktop has its host ask the public one', async () => {
    const invoke = vi.fn<(command: string, args?: object) => Promise<unknown>>(async () => ({ connectedPeers: 5 }));
    globalThis.veshDesktop = { invoke } as unknown as typeof globalThis.veshDesktop;
    expect(await explorerApi.network()).toEqual({ connectedPeers: 5 });
    setExplorerBase('');
    expect(await explorerApi.network()).toEqual({ connectedPeers: 5 });
    expect(invoke.mock.calls).toEqual([
      ['public_explorer_get', { path: '/info/network' }],
      ['public_explorer_get', { path: '/info/network' }],
    ]);
    expect(asked).toEqual([`${OWN}/info/network`]);
  });
});
