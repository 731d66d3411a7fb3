/*
 * Drives the phone's service through a scripted phone whose engine outlives page loads, and checks
 * what the engine was started with, how often, and what was stored. Before each test a new Phone
 * loads the app's modules anew; app holds the functions of the current page, so a test that loads
 * another page must assign it again. One test puts a local network in the place of the scripted
 * phone. Another mixes random acts and compares the end of each round with a small model of what
 * was asked for.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { startNetwork } from '../../localnet/network';
import { installBridge } from '../../localnet/shell/page';
import type { EmbeddedEngineArgs } from '../platform/phoneShellMessages';
import { engineArgs, type EngineSettings } from '../connection/phoneServiceModel';

/**
 * Imported at each call, not at the top: after vi.resetModules the modules are evaluated again, so
 * what they keep in variables, such as the count of stops, starts over as on a new page.
 */
async function loadApp() {
  const files = [import('./phoneService'), import('../connection/phoneServiceSettings'), import('./backgroundSync')] as const;
  const [service, settings, backgroundSync] = await Promise.all(files);
  return { ...service, ...settings, ...backgroundSync };
}

type PhoneService = Awaited<ReturnType<typeof loadApp>>;

/**
 * The phone, with its engine. It does one thing after the other, takes a few moments for each, and goes on when the
 * page is left; a page that was left hears no answers.
 */
class Phone {
  kind: 'android' | 'ios' = 'android';
  running: { port: number; args: EmbeddedEngineArgs } | undefined;
  /**
   * Names in the order of the calls, noted before a call waits for its turn. They last over page
   * loads, so a test can tell that a second page started nothing.
   */
  readonly calls: string[] = [];
  readonly background: object[] = [];
  /** How the next start ends. "unheard": it works, but the page is left before it hears of it. */
  nextStart: 'work' | 'unheard' | 'fail' | 'no port' | 'hang' = 'work';
  pause: () => Promise<void> = async () => {};
  #last: Promise<unknown> = Promise.resolve();
  #endHang: () => void = () => {};
  #page = 0;

  /** Gives the app on a page that was loaded anew. */
  async load(): Promise<PhoneService> {
    this.#page += 1;
    const page = this.#page;
    const answer = <Args, Answer>(name: string, work: (args: Args) => Answer | Promise<Answer>) => {
      return async (args: Args) => {
        this.calls.push(name);
        // A hanging start holds up #last, and the work of stop waits behind it. The hang has to
        // end at the call itself, or neither would finish.
        if (name === 'stop') this.#endHang();
        const done = this.#last.then(this.pause).then(() => work(args));
        this.#last = done.catch(() => {});
        const outcome = await done.finally(this.pause);
        // The work was done, but a page that was left meanwhile waits on a promise that never
        // settles.
        return page === this.#page ? outcome : new Promise<never>(() => {});
      };
    };
    const plugins: Record<string, object> = {
      EmbeddedEngine: {
        status: answer('status', () => ({ port: this.running?.port ?? 0, running: this.running !== undefined })),
        start: answer('start', (args: EmbeddedEngineArgs) => this.#start(args)),
        stop: answer('stop', () => (this.running = undefined)),
        setDebugLogs: answer('setDebugLogs', () => {}),
        keepAlive: answer('keepAlive', () => {}),
      },
      BackgroundSync: {
        configure: answer('configure', (config: object) => void this.background.push(config)),
        enable: answer('enable', () => {}),
        forget: answer('forget', () => Promise.reject(new Error('Busy.'))),
      },
    };
    const registerPlugin = (name: string) => plugins[name];
    vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => this.kind, registerPlugin });
    vi.resetModules();
    return loadApp();
  }

  async #start(args: EmbeddedEngineArgs): Promise<{ port?: number }> {
    // Taken once and set back before anything is awaited, so only this start is affected and a
    // retry works.
    const how = this.nextStart;
    this.nextStart = 'work';
    this.running = undefined;
    if (how === 'hang') await new Promise<void>((end) => (this.#endHang = end));
    if (how === 'no port') return { port: 0 };
    if (how === 'hang') throw new Error('Stopped.');
    if (how === 'fail') throw new Error('No room.');
    if (how === 'unheard') this.#page += 1;
    // The port grows with the calls made so far, so a second start gets another one and a stale
    // address would show.
    this.running = { port: 45_000 + this.calls.length, args };
    return { port: this.running.port };
  }
}

const TOR = { socks: '127.0.0.1:9050' };
const [FIRST, SECOND] = ['one.example:16110', 'two.example:16110'];

let phone: Phone;
let app: PhoneService;

beforeEach(async () => {
  vi.stubEnv('VITE_PUBLIC_NODES', `${FIRST} ${SECOND}`);
  vi.stubEnv('VITE_CHAIN_FILES', 'https://files.example/shielded-chain');
  vi.stubEnv('VITE_WEB_DOMAIN', 'vesh.example');
  phone = new Phone();
  app = await phone.load();
});
afterEach(() => vi.unstubAllEnvs());

const counts = (name: string) => phone.calls.filter((call) => call === name).length;

describe('the engine', () => {
  // The second call waits for its turn, finds the engine running with the settings it wants and
  // takes its port. After the reload the stored record of the start allows the same, so one start
  // serves three calls.
  test('starts once for all who ask, and goes on when the page is loaded anew', async () => {
    const urls = await Promise.all([app.ensureEmbedded(), app.ensureEmbedded()]);
    const url = `http://127.0.0.1:${phone.running!.port}`;
    expect(urls).toEqual([url, url]);
    expect(phone.running!.args).toEqual({ nodeAddr: FIRST, fastSync: true, chainFilesUrl: '' });
    app = await phone.load();
    expect(await app.ensureEmbedded()).toBe(url);
    expect(counts('start')).toBe(1);
  });

  // No start is on record, so ensureEmbedded notes the stored settings as those of the running
  // engine and keeps it. Asking for another node breaks that match: the engine is stopped and
  // started again.
  test('that nobody knows counts as started with what is stored', async () => {
    phone.running = { port: 45_000, args: { nodeAddr: FIRST!, fastSync: true, chainFilesUrl: '' } };
    expect(await app.ensureEmbedded()).toBe('http://127.0.0.1:45000');
    await app.ensureEmbedded({ node: 'own.example' });
    expect(phone.running.args.nodeAddr).toBe('own.example:16110');
    expect(app.embeddedNode()).toBe('own.example:16110');
  });

  // Settings are stored only after a start gave a port, and port 0 counts as none, so both
  // failures leave them untouched. The second try works and stores the address without its last
  // slash.
  test.for(['fail', 'no port'] as const)('keeps its settings when a start ends with "%s"', async (how) => {
    phone.nextStart = how;
    const fastSync = { on: false, url: 'https://own.example/files/' };
    await expect(app.ensureEmbedded({ tor: true, fastSync })).rejects.toThrow(how === 'fail' ? 'No room.' : 'engine returned no port');
    expect([app.embeddedTor(), app.embeddedFastSync(), app.embeddedChainFilesUrl()]).toEqual([false, true, '']);
    await app.ensureEmbedded({ tor: true, fastSync });
    expect([app.embeddedTor(), app.embeddedFastSync(), app.embeddedChainFilesUrl()]).toEqual([true, false, 'https://own.example/files']);
    expect(phone.running!.args).toEqual({ nodeAddr: FIRST, fastSync: false, chainFilesUrl: 'https://own.example/files', ...TOR });
  });

  test('changes to the other node also after the page was loaded anew', async () => {
    await app.ensureEmbedded();
    app = await phone.load();
    app.rotatePublicNode();
    await app.ensureEmbedded();
    expect(phone.running!.args.nodeAddr).toBe(SECOND);
    expect([app.embeddedUsingBackup(), app.embeddedPrimaryNode()]).toEqual([true, FIRST]);
  });

  test('that hangs while it starts is ended by a stop, and starts again', async () => {
    phone.nextStart = 'hang';
    const waiting = [app.ensureEmbedded(), app.ensureEmbedded()].map((call) => call.catch((error: Error) => error.message));
    // The stop must come when the first start already hangs; the second call is then still waiting
    // for its turn.
    await vi.waitFor(() => expect(counts('start')).toBe(1));
    const stopped = app.stopEmbedded();
    const url = await app.ensureEmbedded();
    await stopped;
    // The first call gets the error of the ended start. The second reaches its turn after the stop
    // was counted and gives up without a start. The call made after the stop is not affected by it
    // and starts the engine.
    expect(await Promise.all(waiting)).toEqual(['Stopped.', 'engine returned no port']);
    expect(url).toBe(`http://127.0.0.1:${phone.running!.port}`);
    expect(counts('start')).toBe(2);
  });

  // The record is emptied before a start and filled again only when the port is known. The new
  // page therefore finds an engine without Tor and a record that matches nothing, and starts it
  // anew with the stored setting.
  test('that was being changed when the page was left is not taken for the one wanted', async () => {
    await app.ensureEmbedded({ tor: true });
    phone.running = undefined; // ended by the system
    phone.nextStart = 'unheard';
    void app.ensureEmbedded({ tor: false });
    await vi.waitFor(() => expect(phone.running).toBeDefined());
    app = await phone.load();
    expect(app.embeddedTor()).toBe(true);
    await app.ensureEmbedded();
    expect(phone.running!.args).toMatchObject(TOR);
  });

  test('takes a setting that the user changes while it starts', async () => {
    // Tor is switched on while the first start is under way. serve then sees that the settings it
    // started with no longer hold and goes round again, hence two starts.
    phone.pause = async () => {
      if (counts('start') === 1) app.setEmbeddedTor(true);
    };
    expect(await app.ensureEmbedded({ tor: false })).toBe(`http://127.0.0.1:${phone.running!.port}`);
    expect(phone.running!.args).toMatchObject(TOR);
    expect(counts('start')).toBe(2);
  });

  test('of an iPhone leaves Tor to the Tor client', async () => {
    phone.kind = 'ios';
    await app.ensureEmbedded({ tor: true });
    expect(phone.running!.args).toEqual({ nodeAddr: FIRST, fastSync: false, chainFilesUrl: '' });
    expect(app.embeddedTor()).toBe(true);
  });

  test('is on phones only', async () => {
    vi.stubGlobal('veshPhone', undefined);
    await expect(app.ensureEmbedded()).rejects.toThrow('not available on this device');
    await app.stopEmbedded();
    expect([app.embeddedChosen(), await app.engineExitHistory(), await app.rawEngineLogText()]).toEqual([false, '', '']);
  });
});

test('the wallet service answers at the address given, until it is stopped', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'phone-service-'));
  const network = await startNetwork({ folder, secret: new Uint8Array(32).fill(7), firstBlocks: 0, blocksPerSecond: 0 });
  onTestFinished(async () => {
    await network.stop();
    rmSync(folder, { recursive: true });
  });
  installBridge('android', network.android);
  const url = await app.ensureEmbedded({ node: 'own.example', tor: true });
  expect((await fetch(`${url}/health`)).ok).toBe(true);
  app.setEmbeddedChosen(true);
  const log = await app.rawEngineLogText();
  expect(log).toContain('through Tor at 127.0.0.1:9050');
  expect(log).toContain('connecting to node own.example:16110');
  await app.stopEmbedded();
  await expect(fetch(`${url}/health`)).rejects.toThrow('fetch failed');
});

/** The same sequence for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    // Math.imul keeps the low 32 bits exact and >>> 0 makes the sum unsigned, so results run from
    // 0 to below - 1. With seed 1 the first state is 1015568748, about 0.236 of the range, and
    // random(12) gives 2.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

test.for([1, 2, 3, 4, 5, 6])(
  'whatever comes together, the engine runs as it was last asked to, or not at all (seed %i)',
  async (seed) => {
    const random = randomFrom(seed);
    // Waits 0 to 11 turns of the microtask queue. The phone pauses by it too, so the seed shapes
    // how calls interleave.
    const someTime = async () => {
      for (let ticks = random(12); ticks > 0; ticks -= 1) await Promise.resolve();
    };
    phone.pause = someTime;

    const stored = (): EngineSettings => ({
      node: app.embeddedNode(),
      tor: app.embeddedTor(),
      fast: app.embeddedFastSync(),
      fastUrl: app.embeddedChainFilesUrl(),
    });
    /** In the order in which they were asked for. */
    let asked: { settings: Partial<EngineSettings>; holds: boolean }[] = [{ settings: stored(), holds: true }];
    // An entry keeps the place of its request even if it comes to hold later: a connect that ends
    // after a newer change of Tor must not undo that change.
    const ask = (wanted: Partial<EngineSettings>, holds = true) => {
      const entry = { settings: wanted, holds };
      asked.push(entry);
      return entry;
    };
    let isLeft = false;
    // A call to have the engine run takes back an earlier leave at once, not when it succeeds.
    const ensure: PhoneService['ensureEmbedded'] = (...args) => {
      isLeft = false;
      return app.ensureEmbedded(...args);
    };

    const acts: Record<string, () => Promise<unknown>> = {
      // The boot, the wallet's screen, the window's focus and failed polls all do this.
      wake: () => ensure(),
      async connect() {
        const node = `node-${random(3)}.example:16110`;
        const [tor, fast] = [random(2) === 1, random(2) === 1];
        // Does not hold yet: these settings are stored only if the engine starts with them, so a
        // failed connect leaves the model as it was.
        const entry = ask({ node, tor, fast, fastUrl: '' }, false);
        await ensure({ node, tor, fastSync: { on: fast, url: '' } });
        entry.holds = true;
      },
      async changeTor() {
        const tor = random(2) === 1;
        ask({ tor });
        app.setEmbeddedTor(tor);
        await ensure();
      },
      async rotate() {
        ask({ node: app.rotatePublicNode()! });
        await ensure();
      },
      async restart() {
        await app.stopEmbedded();
        await ensure();
      },
      async leave() {
        // Leaving is expected to switch Tor off as well, so the model notes it.
        ask({ tor: false });
        app.setEmbeddedChosen(false);
        isLeft = true;
        await app.stopEmbedded();
      },
    };
    const names = Object.keys(acts);

    for (let round = 0; round < 60; round += 1) {
      let running: Promise<unknown>[] = [];
      const reload = async () => {
        app = await phone.load();
        // Wishes still under way are lost with the page, so the model begins again from what
        // reached storage.
        asked = [{ settings: stored(), holds: true }];
        running = []; // nobody is left who waits
      };
      for (let count = 1 + random(6); count > 0; count -= 1) {
        phone.nextStart = (['work', 'work', 'work', 'fail', 'no port'] as const)[random(5)]!;
        if (random(8) === 0) await reload();
        running.push(acts[names[random(names.length)]!]!().catch(() => {}));
        await someTime();
      }
      await Promise.all(running);

      // Later entries win for each setting: if connect asked for Tor and changeTor switched it off
      // afterwards, tor is false, whichever finished first.
      const wanted = Object.assign({}, ...asked.filter(({ holds }) => holds).map((entry) => entry.settings)) as EngineSettings;
      expect(stored()).toEqual(wanted);
      // No running engine is accepted, since a start may have failed. One that runs after a leave,
      // or with other arguments, fails the check.
      const mayRun = phone.running && !isLeft;
      expect(phone.running?.args).toEqual(mayRun ? engineArgs(wanted, 'android') : undefined);
    }
  },
);

describe('its nodes', () => {
  test('are those of the deployment until the user chooses', () => {
    expect([app.embeddedNode(), app.embeddedBackupNode()]).toEqual([FIRST, SECOND]);
    // An empty backup is a choice of its own and leaves nothing to rotate to, while an empty node
    // goes back to the first of the deployment.
    app.setEmbeddedBackupNode('');
    expect(app.rotatePublicNode()).toBeUndefined();
    app.setEmbeddedNode('https://own.example:8000/');
    expect(localStorage.getItem('wallet_embedded_node')).toBe('own.example:8000');
    app.setEmbeddedNode('');
    expect(app.embeddedNode()).toBe(FIRST);
  });

  // The domain has to match at a dot: "node.vesh.example" is under it, "notvesh.example" merely
  // ends with the same letters.
  test.for([
    { address: 'node.vesh.example:16110', isPublic: true },
    { address: ' VESH.example ', isPublic: true },
    { address: SECOND!, isPublic: true },
    { address: 'notvesh.example:16110', isPublic: false },
    { address: '[2001:db8::1]:16110', isPublic: false },
    { address: '', isPublic: false },
  ])('"$address" belongs to the deployment: $isPublic', ({ address, isPublic }) => {
    expect(app.isPublicVeshNode(address)).toBe(isPublic);
  });
});

test.for([
  { url: '', valid: true },
  { url: 'https://files.example/shielded-chain/', valid: true },
  { url: 'http://10.0.0.2:8080/files', valid: true },
  { url: 'files.example', valid: false },
  { url: 'https://', valid: false },
  { url: 'https://own.example/a b', valid: false },
])('chain files may come from "$url": $valid', ({ url, valid }) => {
  expect(app.validChainFilesUrl(url)).toBe(valid);
});

test('the engine hears at times that it must stay awake, and once that it need not', async () => {
  // Imported after the modules were reset, so that it shares them with the app; an import at the
  // top would bring another set.
  const { TestClock } = await import('../platform/testClock');
  const time = new TestClock();
  app.setEmbeddedChosen(true);
  const say = async (on: boolean, afterMs: number) => {
    await time.pass(afterMs);
    app.engineKeepAlive(on);
    return counts('keepAlive');
  };
  // The first hint goes out at 0 ms, 59,999 is too soon, 60,000 is due again. Switching off is
  // sent at once, 1 ms later, and not repeated a minute after.
  const sent = [await say(true, 0), await say(true, 59_999), await say(true, 1), await say(false, 1), await say(false, 60_000)];
  expect(sent).toEqual([1, 1, 2, 3, 3]);
});

describe('checks while the app sleeps', () => {
  test('know how to reach the wallet, and are forgotten with it', async () => {
    await app.refreshBackgroundSync();
    expect(phone.background).toEqual([]);
    localStorage.setItem('wallet_token', 'a'.repeat(32));
    await app.enableBackgroundSync();
    app.setEmbeddedTor(true);
    await app.refreshBackgroundSync();
    const config = { token: 'a'.repeat(32), bearer: '', quietUntil: 0, hideAmounts: false, embedded: false, node: FIRST };
    expect(phone.background).toEqual([expect.objectContaining(config), expect.objectContaining(TOR)]);

    // The phone refuses to forget, and a refresh comes at the same moment: nothing more may be
    // configured, and the checks count as off all the same.
    const forgotten = app.forgetBackgroundSync();
    await Promise.all([forgotten, app.refreshBackgroundSync()]);
    expect(phone.background).toHaveLength(2);
    expect(app.backgroundSyncEnabled()).toBe(false);
  });

  test('hide amounts as soon as the app does', async () => {
    await app.enableBackgroundSync();
    const stop = app.hideAmountsInBackground();
    const { setBalancesHidden } = await import('./hideBalances');
    setBalancesHidden(true);
    await vi.waitFor(() => expect(phone.background.at(-1)).toMatchObject({ hideAmounts: true }));
    stop();
  });
});
