import { beforeEach, expect, test, vi } from 'vitest';
import { isNewerVersion, versionLine } from './versions';

test.for([
  ['1.0.52', '1.0.52-rc29', true],
  ['1.0.52-rc29', '1.0.52', false],
  ['v1.0.53', '1.0.52-rc29', true],
  ['1.0.52-rc30', '1.0.52-rc29', true],
  ['1.0.52-rc9', '1.0.52-rc29', false],
  ['1.0.52-beta', '1.0.52-rc1', false],
  ['1.10.0', '1.9.9', true],
  ['1.0.52', '1.0.52', false],
  ['1.2', '1.0.0', false],
  ['2.0.0', 'dev', false],
] as const)('%s is newer than %s: %s', ([a, b, isNewer]) => {
  expect(isNewerVersion(a, b)).toBe(isNewer);
});

test('a build names itself and its platform', () => {
  vi.stubGlobal('veshDesktop', {});
  expect(versionLine()).toMatch(/^Vesh Wallet .+ · Desktop/);
});

const FOLDER = 'https://vesh.example/downloads/wallet/';
const RUNNING = '1.0.52-rc29';
const feed = { releases: [] as unknown, status: 200, requests: [] as string[] };
let page: typeof import('./desktopUpdate') & typeof import('../platform/storage');
beforeEach(async () => {
  vi.resetModules();
  Object.assign(feed, { releases: [], status: 200, requests: [] });
  vi.stubGlobal('veshDesktop', {});
  vi.stubGlobal('fetch', async (url: string) => {
    feed.requests.push(url);
    return new Response(JSON.stringify({ releases: feed.releases }), { status: feed.status });
  });
  page = { ...(await import('./desktopUpdate')), ...(await import('../platform/storage')) };
  (await import('../platform/settings')).settings.downloads = FOLDER;
});

const release = (version: unknown, url?: string) => ({ version, url });

test.for<[string, unknown, object | undefined]>([
  [
    'the newest, from our own folder',
    [release('1.0.51'), release('1.0.52', `${FOLDER}52`), release('v1.0.53', 'https://evil.example/'), release('1.0.53', `${FOLDER}53`)],
    { version: '1.0.53', url: FOLDER },
  ],
  ['its own page', [release('1.0.52', `${FOLDER}52`)], { version: '1.0.52', url: `${FOLDER}52` }],
  ['no pre-release', [release('1.0.53-rc1'), release('1.0.51'), release(53), null], undefined],
  ['nothing of a damaged feed', 'none', undefined],
])('the desktop is offered %s', async ([, releases, offered]) => {
  feed.releases = releases;
  expect(await page.checkDesktopUpdate(RUNNING)).toEqual(offered);
  expect(feed.requests).toEqual([`${FOLDER}releases.json`]);
});

test('the feed is asked once, whatever came of it', async () => {
  feed.status = 500;
  expect(await page.checkDesktopUpdate(RUNNING)).toBeUndefined();
  Object.assign(feed, { status: 200, releases: [release('1.0.53')] });
  expect(await page.checkDesktopUpdate(RUNNING)).toBeUndefined();
  expect(feed.requests).toHaveLength(1);
});

test('it is not asked over Tor or from other platforms, and may be later', async () => {
  feed.releases = [release('1.0.53')];
  page.setStored('wallet_embedded_tor', '1');
  expect(await page.checkDesktopUpdate(RUNNING)).toBeUndefined();
  page.removeStored('wallet_embedded_tor');
  vi.stubGlobal('veshDesktop', undefined);
  expect(await page.checkDesktopUpdate(RUNNING)).toBeUndefined();
  expect(feed.requests).toEqual([]);
  vi.stubGlobal('veshDesktop', {});
  expect(await page.checkDesktopUpdate(RUNNING)).toMatchObject({ version: '1.0.53' });
});
