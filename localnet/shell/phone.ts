// The simulated phones. Each answers every plugin method of the app, and keeps its files in a folder of its own.
import { join } from 'node:path';
import type { EngineExits, PhonePlugins } from '../../src/platform/phoneShellMessages';
import { Refusal } from '../http';
import { DiagnosticsStore } from './diagnosticsStore';
import { StoredTexts } from './files';
import { PhoneEngine, type WalletServer } from './phoneEngine';
import { type Methods, newShell, PageEvents, type Shell } from './shell';

export interface PhoneSurroundings {
  /** For the phone's files. */
  folder: string;
  node: { readonly tip: number };
  /** Starts a wallet service that answers at the root of a port of its own. */
  openWalletService: () => Promise<WalletServer>;
}

type Answers<Name extends keyof PhonePlugins> = {
  [Method in keyof PhonePlugins[Name]['methods']]: Later<PhonePlugins[Name]['methods'][Method]>;
};
type Later<Method> = Method extends (...args: infer Args) => infer Answer ? (...args: Args) => Answer | Promise<Answer> : never;
type Plugins<Names extends keyof PhonePlugins> = { [Name in Names]: Answers<Name> };

export function phoneShell(kind: 'android' | 'ios', { folder, node, openWalletService }: PhoneSurroundings): Shell {
  const events = new PageEvents();
  const engine = new PhoneEngine(() => node.tip, openWalletService);
  // The phone's own hardware would seal both; here they are open to whoever may read the file.
  const keychain = new StoredTexts(join(folder, 'keychain.json'));
  const credentials = new StoredTexts(join(folder, 'credentials.json'));
  const diagnostics = new DiagnosticsStore(join(folder, 'diagnostics'), (line) => events.emit('Diagnostics.line', { line }));
  let launchUrl: string | undefined;
  let configured = false;

  function exits(): EngineExits['exits'] {
    const end = diagnostics.previousEnd;
    if (!end) return [];
    const reasonName = end.clean ? 'USER_REQUESTED' : 'SIGNALED';
    return [{ timestamp: end.at, reasonName, rssKb: 0, status: 0, description: '' }];
  }

  // The clipboard is read in the page, which has the real one.
  const onBoth: Plugins<'App' | 'Haptics' | 'Biometric' | 'EmbeddedEngine'> = {
    App: {
      getLaunchUrl: () => (launchUrl === undefined ? undefined : { url: launchUrl }),
      minimizeApp() {}, // there is no home screen behind it
    },
    Haptics: { impact() {}, notification() {} },
    Biometric: {
      isAvailable: () => ({ isAvailable: true }),
      verifyIdentity() {}, // the finger is always the right one
      setCredentials: ({ server, username, password }) => credentials.set(server, JSON.stringify({ username, password })),
      getCredentials({ server }) {
        const stored = credentials.get(server);
        if (!stored) throw new Refusal(404, 'There are no credentials for this server.');
        return JSON.parse(stored);
      },
      deleteCredentials: ({ server }) => credentials.remove(server),
    },
    EmbeddedEngine: {
      status: () => engine.status,
      start: (args) => engine.start(args),
      stop: () => engine.stop(),
      logs: () => ({ text: engine.log }),
      setDebugLogs({ on }) {
        engine.verbose = on;
      },
      lastExit: () => (kind === 'ios' ? { available: false, exits: [] } : { available: true, exits: exits() }),
      keepAlive() {}, // nothing here would end it
    },
  };
  const onAndroid: Plugins<'Diagnostics' | 'BackgroundSync' | 'BatteryOptimisation'> = {
    Diagnostics: {
      config: () => diagnostics.config,
      append: ({ lines }) => diagnostics.append(lines),
      setLevel: ({ level }) => diagnostics.setLevel(level),
      export({ header }) {
        diagnostics.export(header);
        return { outcome: 'shared' };
      },
      clear: () => diagnostics.clear(),
      stats: () => diagnostics.stats,
    },
    BackgroundSync: {
      configure() {
        configured = true;
      },
      enable() {
        if (!configured) throw new Refusal(409, 'Background sync has not been set up.');
        diagnostics.record('background_sync', { on: true });
      },
      disable: () => diagnostics.record('background_sync', { on: false }),
      forget() {
        configured = false;
      },
    },
    BatteryOptimisation: {
      openSettings: () => ({ opened: true }), // the user comes back from it at once
    },
  };
  const onIos: Plugins<'SecureStore'> = {
    SecureStore: {
      set: ({ key, value }) => keychain.set(key, value),
      get({ key }) {
        const value = keychain.get(key);
        return value === undefined ? {} : { value };
      },
      remove: ({ key }) => keychain.remove(key),
      keys: () => ({ keys: keychain.keys() }),
    },
  };
  /** What the user does with the phone itself. */
  const Device = {
    /** Opens a link that belongs to the app. While the app is closed, the link starts it. */
    openUrl({ url }: { url: string }) {
      if (events.heard) events.emit('App.appUrlOpen', { url });
      else launchUrl = url;
    },
  };

  diagnostics.record('shell_start', {});
  const plugins: Record<string, Methods> = { ...onBoth, ...(kind === 'ios' ? onIos : onAndroid), Device };
  return newShell(kind, byFullName(plugins), events, async () => {
    await engine.stop();
    diagnostics.close();
  });
}

/** Such as "App.getLaunchUrl". */
function byFullName(plugins: Record<string, Methods>): Methods {
  const named = Object.entries(plugins).flatMap(([plugin, methods]) =>
    Object.entries(methods).map(([method, answer]) => [`${plugin}.${method}`, answer] as const),
  );
  return Object.fromEntries(named);
}
