// What the app and the phone shell say to each other. Every method takes one object of arguments or none.
import type { DiagConfig, DiagLevel, StoredLogStats } from './desktopHostMessages';

/** The bridge that the phone shell puts on the global object. */
export interface PhoneBridge {
  isNativePlatform(): boolean;
  getPlatform(): string;
  /**
   * Makes a plugin known under its name, once, and gives its methods. Those that the shell lacks fail with the code
   * "UNIMPLEMENTED".
   */
  registerPlugin(name: string): unknown;
}

/** Each plugin: its methods, and in `events` what it reports of itself. */
export interface PhonePlugins {
  App: Plugin<
    {
      getLaunchUrl: () => { url: string } | undefined;
      minimizeApp: () => void;
    },
    { appUrlOpen: { url: string }; backButton: { canGoBack: boolean } }
  >;
  Clipboard: Plugin<{ read: () => { value: string } }>;
  Haptics: Plugin<{
    impact: (args: { style: 'LIGHT' | 'MEDIUM' | 'HEAVY' }) => void;
    notification: (args: { type: 'SUCCESS' | 'WARNING' | 'ERROR' }) => void;
  }>;
  /** Asks who is there, and keeps a secret behind that question. */
  Biometric: Plugin<{
    isAvailable: () => { isAvailable: boolean };
    verifyIdentity: (args: { title: string; subtitle: string; description: string }) => void;
    setCredentials: (args: { username: string; password: string; server: string }) => void;
    getCredentials: (args: { server: string }) => { username: string; password: string };
    deleteCredentials: (args: { server: string }) => void;
  }>;

  /** The log's store. Android only. */
  Diagnostics: Plugin<
    {
      config: () => DiagConfig;
      append: (args: { lines: readonly string[] }) => void;
      setLevel: (args: { level: DiagLevel }) => void;
      /** "copied", or anything else for shared. */
      export: (args: { header: string }) => { outcome: string };
      clear: () => void;
      stats: () => StoredLogStats;
    },
    { line: { line: string } }
  >;
  /** The keychain. iOS only. */
  SecureStore: Plugin<{
    set: (args: { key: string; value: string }) => void;
    get: (args: { key: string }) => { value?: string };
    remove: (args: { key: string }) => void;
    keys: () => { keys: string[] };
  }>;
  /** The wallet service on this phone. */
  EmbeddedEngine: Plugin<{
    status: () => EmbeddedEngineStatus;
    /** Port 0, or none, means that it did not start. */
    start: (args: EmbeddedEngineArgs) => { port?: number };
    stop: () => void;
    logs: () => { text: string };
    setDebugLogs: (args: { on: boolean }) => void;
    lastExit: () => EngineExits;
    keepAlive: (args: { on: boolean }) => void;
  }>;
  /** Looks for payments while the app is closed. Android only. */
  BackgroundSync: Plugin<{
    configure: (args: BackgroundSyncConfig) => void;
    enable: () => void;
    disable: () => void;
    forget: () => void;
  }>;
  /** Where the user lets the app work while the phone sleeps. Android only. */
  BatteryOptimisation: Plugin<{
    /** Not every phone has such a screen. */
    openSettings: () => { opened: boolean };
  }>;
}

interface Plugin<Methods, Events = Record<never, never>> {
  methods: Methods;
  events: Events;
}

export interface EmbeddedEngineStatus {
  port: number;
  running: boolean;
}

export interface EmbeddedEngineArgs {
  /** host:port */
  nodeAddr: string;
  /** Address of the Tor proxy, when the engine is to use it. */
  socks?: string;
  fastSync: boolean;
  /** Empty for the usual source. */
  chainFilesUrl: string;
}

export interface EngineExits {
  /** False: the system keeps no history; `error` may say why. */
  available: boolean;
  /** The latest first. */
  exits: { timestamp: number; reasonName: string; rssKb: number; status: number; description: string }[];
  error?: string;
}

export interface BackgroundSyncConfig {
  baseUrl: string;
  token: string;
  bearer: string;
  /** Milliseconds; 0 for none. No checks before. */
  quietUntil: number;
  hideAmounts: boolean;
  embedded: boolean;
  node: string;
  socks?: string;
}
