/*
 * These tests pin down the rules for directory documents, the merging and choosing of services,
 * and the fetching with its cache. The validation cases start from one sound entry and one sound
 * document and spoil a single field each, so a refusal can only come from that field. The fetching
 * tests load the modules afresh with a stubbed address and a stubbed fetch, and keep the cache in
 * a Map instead of the browser's storage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ServiceEntry } from './directoryDocument';
import { validateServiceEntry, validateServicesDirectory } from './directoryDocument';
import { chosenChip, mergeServices, routeOf, servicesOf } from './directoryModel';

const entry = {
  id: 'a-b',
  name: ' A ',
  description: 'What it does',
  action: 'Open it',
  href: 'https://a.example',
  categories: ['use'],
  tags: [],
  status: 'Live',
  icon: 'bot',
};
const directory = { schema_version: 1, updated_at: '2026-12-01', services: [entry] };

test('a sound document is kept trimmed, without what nobody asked for', () => {
  const services = [{ ...entry, extra: 1, secondary: [] }];
  expect(validateServicesDirectory({ ...directory, services, signature: 'x' })).toEqual({
    ...directory,
    services: [{ ...entry, name: 'A', href: 'https://a.example/' }],
  });
});

// 101 services is one over the limit. ' a-b ' becomes a twin only once it is trimmed, and the
// unknown icon shows that one bad entry takes the good one down with it.
test.for([
  { schema_version: '1' },
  { updated_at: 'soon' },
  { services: [] },
  { services: Array.from({ length: 101 }, (_, place) => ({ ...entry, id: `s${place}` })) },
  { services: [entry, { ...entry, id: ' a-b ' }] },
  { services: [entry, { ...entry, id: 'other', icon: 'skull' }] },
])('the whole document is refused for %o', (changes) => {
  expect(validateServicesDirectory({ ...directory, ...changes })).toBeUndefined();
});

// The long texts are one character over their limits, 241 for 240 and 41 for 40. A `secondary` of
// null is refused although leaving the field out is fine.
test.for([
  { id: 'A-b' },
  { id: '-a' },
  { id: 'a--b' },
  { name: ' ' },
  { description: 'x'.repeat(241) },
  { href: 'http://a.example' },
  { href: 'https://me@a.example' },
  { categories: [] },
  { categories: ['use', 'use'] },
  { categories: ['games'] },
  { tags: ['x'.repeat(41)] },
  { status: 'live' },
  { secondary: null },
  { secondary: [{ label: 'Chat', href: 'javascript:alert(1)' }] },
])('an entry is refused for %o', (changes) => {
  expect(validateServiceEntry({ ...entry, ...changes })).toBeUndefined();
});

test('services that lead nowhere are left out, and an id never becomes something else', () => {
  const desktop = { desktop: true, exists: (path: string) => path === '/mine' };
  // Plain objects inherit a property named 'constructor', so a lookup in one would find something
  // for this id; the Maps in directoryModel don't.
  const ids = mergeServices([{ ...entry, id: 'constructor' } as unknown as ServiceEntry], desktop).map(({ id }) => id);
  expect(ids).toEqual(['web-wallet', 'mining-pools', 'constructor']); // no addresses are set in tests
  expect(routeOf('constructor', desktop)).toBeUndefined();
  expect(routeOf('mining-pools', { ...desktop, desktop: false })).toBeUndefined();
});

test('the usual category gives way when it is empty, one that was asked for does not', () => {
  const services = [{ ...entry, categories: ['earn'] }] as unknown as ServiceEntry[];
  expect([chosenChip(undefined, services), chosenChip('build', services)]).toEqual(['all', 'build']);
  expect(servicesOf('build', services)).toEqual([]);
});

/** With the address of the directory set. */
async function openDirectory(answer: () => Response) {
  // The address must be stubbed and the modules reset before the import below, or modules loaded
  // earlier would be used again.
  vi.stubEnv('VITE_SERVICES_DIRECTORY', 'https://services.example/services.v1.json');
  vi.resetModules();
  // `answer` is called at each fetch, so a test can swap the response between calls; a response
  // body can be read only once.
  const asked = vi.fn<() => Promise<Response>>(async () => answer());
  vi.stubGlobal('fetch', asked);
  const { fetchServicesDirectory, readCachedServices } = await import('./servicesDirectory');
  return { asked, fetchServicesDirectory, readCachedServices };
}
const kept = new Map<string, string>();
const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: (key: string, value: string) => void kept.set(key, value) };
beforeEach(() => kept.clear());
afterEach(() => vi.unstubAllEnvs());

test('the last good directory is kept, and a bad one changes nothing', async () => {
  let answer = Response.json(directory);
  const { fetchServicesDirectory, readCachedServices } = await openDirectory(() => answer);
  expect(await fetchServicesDirectory(storage)).toHaveLength(1);
  // The limit is 262144. The second case declares one byte more with a tiny body, and the third
  // declares nothing and is caught by the length of its text.
  const bad: [Response, string][] = [
    [new Response('', { status: 503 }), 'HTTP 503'],
    [new Response('{}', { headers: { 'Content-Length': '262145' } }), 'too large'],
    [new Response(' '.repeat(262_145)), 'too large'],
    [Response.json({ ...directory, services: [] }), 'failed validation'],
  ];
  for (const [next, reason] of bad) {
    answer = next;
    await expect(fetchServicesDirectory(storage)).rejects.toThrow(reason);
  }
  expect(readCachedServices(storage)).toMatchObject([{ id: 'a-b' }]);
  // A cached document that no longer passes the rules reads as empty and does not throw.
  storage.setItem([...kept.keys()][0]!, '{"schema_version":1}');
  expect(readCachedServices(storage)).toEqual([]);
});

test('with Tor only, nobody is asked', async () => {
  const { asked, fetchServicesDirectory } = await openDirectory(() => Response.json(directory));
  const { setStored, removeStored } = await import('../../platform/storage');
  setStored('wallet_embedded_tor', '1');
  await expect(fetchServicesDirectory(storage)).rejects.toThrow('unreachable without clearnet');
  removeStored('wallet_embedded_tor');
  expect(asked).not.toHaveBeenCalled();
});
