import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../localnet/testNetwork';
import { happen, renderPage } from '../../tools/renderPage';
import { replaceClock } from '../platform/clock';
import { settings } from '../platform/settings';
import { TestClock } from '../platform/testClock';
import { Explorer } from './Explorer';

const KEY = 'vesh_explorer_dashboard_v2';
const network = await testNetwork();
const { control } = network;

beforeAll(() => {
  settings.explorer = `${network.browser}/chain`;
  settings.explorerSite = 'https://explorer.example';
});
beforeEach(() => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null); // this page can't draw
  vi.stubGlobal('IntersectionObserver', InView);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
});
afterEach(async () => {
  replaceClock();
  await control('clear', {});
});
afterAll(() => {
  settings.explorer = settings.explorerSite = '';
});

/** Everything is. */
class InView {
  constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
    queueMicrotask(() => tell([{ isIntersecting: true }]));
  }
  observe() {}
  disconnect() {}
}

const text = () => document.body.textContent ?? '';
/** What the page still does not say after a while. */
async function missing(...parts: (string | RegExp)[]): Promise<(string | RegExp)[]> {
  const isMissing = (part: string | RegExp) => !(typeof part === 'string' ? text().includes(part) : part.test(text()));
  const isLoading = () => document.querySelector('.globe-wait') !== null;
  for (let times = 0; times < 500 && (parts.some(isMissing) || isLoading()); times += 1) {
    await happen(() => new Promise((resolve) => setTimeout(resolve, 30)));
  }
  return parts.filter(isMissing);
}
const open = (path: string) => {
  location.hash = path;
  return renderPage(<Explorer />);
};
const nobodyAnswers = () => control('trouble', { route: '/chain/', cutAfter: 0, times: 1_000 });

test('shows the network, and keeps it for when nobody answers', async () => {
  const first = await open('/explore');
  expect(await missing('Live', '23 nodes · 15 countries', 'Germany 4', /Blue score \d/, '50 VESH')).toEqual([]);
  expect(document.querySelector('iframe')!.hasAttribute('credentialless')).toBe(true);
  await happen(() => first.rerender(<></>));

  await nobodyAnswers();
  await open('/explore');
  expect(await missing('Germany 4', 'Live data is temporarily unavailable. Showing the last saved snapshot.')).toEqual([]);
});

test('says when nobody answers the first visit', async () => {
  await nobodyAnswers();
  await open('/explore');
  expect(await missing('Offline', 'The explorer API is not responding.', 'Connecting to the explorer…')).toEqual([]);
});

test('over Tor it asks nobody, and names the site that it does not show', async () => {
  localStorage.setItem('wallet_embedded_tor', '1');
  await open('/explore');
  expect(await missing('it loads from explorer.example', 'The explorer is not reachable over Tor.')).toEqual([]);
  expect(document.querySelector('iframe')).toBeNull();
  await open('/explore/block/ab');
  expect(await missing('explorer-unavailable-on-tor')).toEqual([]);
});

const ODD = { dag: {}, blocks: [null, { block_hash: 7 }, { block_hash: 'ab' }], nodes: { nodes: [{}, { id: 'n' }], countries: [null, {}] } };
test.for<[string, string]>([
  ['odd', JSON.stringify({ ...ODD, pulse: { bps15m: 'x', workHashrateBins: [null] }, supply: 5, savedAt: {} })],
  ['broken', '{"dag":{'],
  ['another thing', '[]'],
])('a stored copy that is %s breaks nothing', async ([, stored]) => {
  localStorage.setItem(KEY, stored);
  await open('/explore');
  expect(await missing('Live', '23 nodes · 15 countries')).toEqual([]);
});

test('endless answers neither break the page nor fill the storage, which the keys share', async () => {
  const pulse = { workHashrateBins: Array<number>(150_000).fill(1) };
  localStorage.setItem(KEY, JSON.stringify({ dag: {}, blocks: [], pulse }));
  await control('trouble', { route: '/info/pulse', status: 200, body: pulse, times: 10 });
  const nodes = { nodes: [{ id: 'n'.repeat(300_000) }], countries: Array.from({ length: 20_000 }, (_, place) => ({ name: `Land ${place}` })) };
  await control('trouble', { route: '/info/nodes', status: 200, body: nodes, times: 10 });
  await open('/explore');
  expect(await missing('Connected peers22')).toEqual([]);
  expect(localStorage.getItem(KEY)!.length).toBeLessThan(50_000);
});

test('odd answers leave dashes, and the rest of the page', async () => {
  for (const [route, body] of Object.entries({
    '/info/blockdag': { virtualDaaScore: null, difficulty: 'high' },
    '/info/pulse': { bps15m: {}, workHashrateBins: 7 },
    '/info/nodes': { nodes: null },
    '/info/coinsupply': { circulatingSupply: '1e9' },
    '/info/shielded': { noteCount: 1e300, nullifierCount: 5 },
  })) await control('trouble', { route, body, times: 10 });
  await open('/explore');
  expect(await missing('DAA score—', 'Block rate · 15m—', 'Peer map unavailable', 'In circulation—', 'Shielded notes—', 'Connected peers22')).toEqual([]);
});

test('old figures say how old they are', async () => {
  const time = new TestClock(Date.now());
  await open('/explore');
  expect(await missing('Updates every two seconds.')).toEqual([]);
  await nobodyAnswers();
  await happen(() => time.pass(120_000));
  expect(await missing(/Last updated [12]m ago\./)).toEqual([]);
});

test.for<[string, string, RegExp]>([
  ['an unknown block', '/explore/block/ab', /There is no such block\./],
  ['an address', `/explore/address/vesh%3A${'q'.repeat(80)}`, /No public balance or history.*VESH mainnet/],
  ['no address', '/explore/address/%E0%A4%A', /This is not a valid-looking VESH address\./],
  ['another kind of thing', '/explore/foo/ab', /23 nodes/],
])('%s', async ([, path, expected]) => {
  await open(path);
  expect(await missing(expected)).toEqual([]);
});

test('an explorer that answers nothing about a transaction is reported', async () => {
  await control('trouble', { route: '/chain/transactions', status: 200, body: '' });
  await open('/explore/tx/ab');
  expect(await missing('invalid response (/transactions/:id)')).toEqual([]);
});
