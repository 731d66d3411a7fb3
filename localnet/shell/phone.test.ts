// The app's end of the bridge against the simulated phones, over the wire.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PhonePlugins } from '../../src/platform/phoneShellMessages';
import { type Network, startNetwork } from '../network';
import { installBridge } from './page';

/**
 * One folder serves all tests here. It outlives a stop of the network, so what a phone wrote is
 * found again after the next start. It is removed once the network has stopped for good.
 */
const folder = mkdtempSync(join(tmpdir(), 'phone-'));
let network: Network;

/**
 * Runs before the tests, and again in the middle of the one that restarts the network. It
 * reassigns `network`, so addresses must be read from there anew and not kept.
 */
const start = async () => {
  network = await startNetwork({ folder, secret: new Uint8Array(32).fill(7), firstBlocks: 2_000, blocksPerSecond: 0 });
};
beforeAll(start);
afterAll(async () => {
  globalThis.veshPhone = undefined;
  await network.stop();
  rmSync(folder, { recursive: true });
});

/** The app on this phone, loaded anew. */
async function load(kind: 'android' | 'ios') {
  // The bridge has to stand before the module is evaluated. Without the reset, the import would
  // hand out the cached module; with it the module runs again, as after a reload of the page,
  // while the phone behind it goes on.
  installBridge(kind, network[kind]);
  vi.resetModules();
  return import('../../src/platform/phoneShell');
}

/**
 * For each method, a pair of its first argument and the expected answer. The type walks over all
 * method names of a plugin, so a method without an entry already fails the type check. A method
 * without parameters has `undefined` as its argument.
 */
type Session<Names extends keyof PhonePlugins> = {
  [Name in Names]: {
    [Method in keyof PhonePlugins[Name]['methods']]: PhonePlugins[Name]['methods'][Method] extends (...args: infer Args) => unknown
      ? [args: Args[0], answer: unknown]
      : never;
  };
};

const credentials = { server: 'vesh.example', username: 'applock', password: '1234' };
const engine = { nodeAddr: 'node.vesh.example:16110', fastSync: true, chainFilesUrl: '' };
const background = { baseUrl: 'http://127.0.0.1:8504', token: '', bearer: '', quietUntil: 0, hideAmounts: false, embedded: true, node: '' };

/** In the order in which a user might come to them. Without an answer the phone only says that it is done. */
const onBoth: Session<'App' | 'Clipboard' | 'Haptics' | 'Biometric' | 'EmbeddedEngine'> = {
  App: { getLaunchUrl: [undefined, undefined], minimizeApp: [undefined, undefined] },
  Clipboard: { read: [undefined, { value: 'copied elsewhere' }] },
  Haptics: { impact: [{ style: 'LIGHT' }, undefined], notification: [{ type: 'SUCCESS' }, undefined] },
  Biometric: {
    isAvailable: [undefined, { isAvailable: true }],
    verifyIdentity: [{ title: 'Unlock Vesh', subtitle: '', description: '' }, undefined],
    setCredentials: [credentials, undefined],
    getCredentials: [{ server: credentials.server }, { username: 'applock', password: '1234' }],
    deleteCredentials: [{ server: credentials.server }, undefined],
  },
  EmbeddedEngine: {
    status: [undefined, { port: 0, running: false }],
    start: [engine, { port: expect.any(Number) }],
    logs: [undefined, { text: expect.stringMatching(/^\d{10} \[INFO\] vesh_engine::node: connecting to node node\.vesh/) }],
    setDebugLogs: [{ on: true }, undefined],
    keepAlive: [{ on: true }, undefined],
    lastExit: [undefined, { exits: [] }],
    stop: [undefined, undefined],
  },
};
/**
 * The order counts here too: `enable` is refused before `configure`, and `get` and `keys` find
 * `wallets_v1` because it is set first and removed last.
 */
const onOne: { android: Session<'Diagnostics' | 'BackgroundSync' | 'BatteryOptimisation'>; ios: Session<'SecureStore'> } = {
  android: {
    Diagnostics: {
      config: [undefined, { salt: expect.any(String), level: 'normal' }],
      append: [{ lines: ['{}'] }, undefined],
      stats: [undefined, { files: 1, bytes: expect.any(Number) }],
      export: [{ header: '{}' }, { outcome: 'shared' }],
      setLevel: [{ level: 'verbose' }, undefined],
      clear: [undefined, undefined],
    },
    BackgroundSync: {
      configure: [background, undefined],
      enable: [undefined, undefined],
      disable: [undefined, undefined],
      forget: [undefined, undefined],
    },
    BatteryOptimisation: { openSettings: [undefined, { opened: true }] },
  },
  ios: {
    SecureStore: {
      set: [{ key: 'wallets_v1', value: '[]' }, undefined],
      get: [{ key: 'wallets_v1' }, { value: '[]' }],
      keys: [undefined, { keys: ['wallets_v1'] }],
      remove: [{ key: 'wallets_v1' }, undefined],
    },
  },
};

test.for(['android', 'ios'] as const)('%s answers every method of its plugins', async (kind) => {
  // The clipboard is read in the page and not by the phone, and Node, which plays the page here,
  // has none.
  vi.stubGlobal('navigator', { clipboard: { readText: async () => 'copied elsewhere' } });
  await load(kind);
  for (const [plugin, methods] of Object.entries({ ...onBoth, ...onOne[kind] })) {
    const registered = globalThis.veshPhone!.registerPlugin(plugin) as Record<string, (args?: object) => Promise<unknown>>;
    for (const [method, [args, answer]] of Object.entries<[object | undefined, unknown]>(methods)) {
      // Wrapped in an object so that an answer of `undefined` can be compared as well. Further
      // fields are ignored: `lastExit` also tells `available`, true on Android and false on iOS,
      // and both match `{ exits: [] }`.
      expect({ given: await registered[method]!(args) }, `${plugin}.${method}`).toMatchObject({ given: answer });
    }
  }
});

test('the phone serves a wallet of its own, which survives a reload and ends when it is stopped', async () => {
  const { port = 0 } = await (await load('android')).phonePlugin('EmbeddedEngine').start(engine);
  const health = () => fetch(`http://127.0.0.1:${port}/health`);
  expect((await health()).ok).toBe(true);

  // The engine belongs to the phone and not to the page, so the newly loaded app finds the port
  // from before.
  const plugin = (await load('android')).phonePlugin('EmbeddedEngine');
  expect(await plugin.status()).toEqual({ port, running: true });
  await plugin.stop();
  // Nothing listens on the port any more, so `fetch` itself fails and there is no HTTP status to
  // look at.
  await expect(health()).rejects.toThrow('fetch failed');
});

test('what the iPhone keeps outlives the app, and a failure says why', async () => {
  await (await load('ios')).phonePlugin('SecureStore').set({ key: 'wallets_v1', value: '[1]' });
  // What the phone held in memory ends here; afterwards `[1]` can only come from its folder.
  await network.stop();
  await start();
  const { phonePlugin } = await load('ios');
  expect(await phonePlugin('SecureStore').get({ key: 'wallets_v1' })).toEqual({ value: '[1]' });
  expect(await phonePlugin('SecureStore').get({ key: 'unknown' })).toEqual({});
  // Two kinds of failure: a method that refuses passes on its own message, while a name that the
  // shell does not know, such as an Android plugin on iOS, also brings the code `UNIMPLEMENTED`.
  await expect(phonePlugin('Biometric').getCredentials({ server: 'unknown' })).rejects.toThrow('There are no credentials');
  await expect(phonePlugin('BackgroundSync').enable()).rejects.toMatchObject({
    message: 'This shell has no "BackgroundSync.enable".',
    code: 'UNIMPLEMENTED',
  });
});

test('a link starts the closed app, and reaches the open one', async () => {
  const open = (url: string) =>
    fetch(`${network.android}/shell/Device.openUrl`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ url }),
    });
  await open('vesh-wallet://mine');
  const app = (await load('android')).phonePlugin('App');
  expect(await app.getLaunchUrl()).toEqual({ url: 'vesh-wallet://mine' });

  const heard: string[] = [];
  // Awaited before the next link is opened: while no page listens, the phone would keep that link
  // for a launch and emit no event.
  const listener = await app.addListener('appUrlOpen', ({ url }) => heard.push(url));
  await open('vesh-wallet://node');
  // The event comes over a stream of its own and may arrive later than the answer to the POST.
  await vi.waitFor(() => expect(heard).toEqual(['vesh-wallet://node']));
  await listener.remove();
});
