/*
 * Checks the routes for the built site over real HTTP, against a small site in a temporary folder.
 * One server runs for all tests, and the first test rewrites the index page, so later ones find
 * the second version. A file beside the site serves as the thing that must not be reachable.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { listen, type Server, Troubles } from './http';
import { siteRoutes } from './site';

const folder = mkdtempSync(join(tmpdir(), 'site-'));
const site = join(folder, 'dist');
let server: Server;

beforeAll(async () => {
  mkdirSync(join(site, 'assets'), { recursive: true });
  writeFileSync(join(site, 'index.html'), '<head>first');
  writeFileSync(join(site, 'assets/app-1.js'), 'app()');
  writeFileSync(join(folder, 'secret.json'), '{}');
  server = await listen(0, siteRoutes(site, '/shell.js'), new Troubles());
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

/**
 * Names the one encoding explicitly, so that the tests can expect it in the answer.
 */
const get = (path: string) => fetch(server.origin + path, { headers: { 'Accept-Encoding': 'br' } });

test('it serves the page that was built last, always with the script of the shell', async () => {
  const pages = () => Promise.all(['/index.html', '/'].map(async (path) => (await get(path)).text()));
  const page = (text: string) => `<head><script src="/shell.js"></script>${text}`;
  expect(await pages()).toEqual([page('first'), page('first')]);
  writeFileSync(join(site, 'index.html'), '<head>second');
  // The time goes back to 1970, so a cache that looked only for a newer file would still serve the
  // first page.
  utimesSync(join(site, 'index.html'), 1, 1); // also when the clock has not moved between the two
  expect(await pages()).toEqual([page('second'), page('second')]);
});

test('files whose name changes with their content are kept, others asked for again', async () => {
  const headers = async (path: string) => Object.fromEntries((await get(path)).headers);
  const asset = { 'cache-control': expect.stringContaining('immutable'), 'content-encoding': 'br', 'content-type': 'text/javascript' };
  expect(await headers('/assets/app-1.js')).toMatchObject(asset);
  expect(await headers('/')).toMatchObject({ 'cache-control': 'no-cache' });
});

// The slashes are encoded because `fetch` would resolve a plain `/../` before sending. Decoded,
// the first two lead from `dist` to `secret.json` one level up, the third is its absolute path,
// and the last is a folder inside the site, not a file.
test.for(['/..%2fsecret.json', '/assets%2f..%2f..%2fsecret.json', `/${encodeURIComponent(join(folder, 'secret.json'))}`, '/assets'])(
  'nothing beside the site is served: %s',
  async (path) => {
    expect((await get(path)).status).toBe(404);
  },
);
