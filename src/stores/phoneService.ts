// The wallet service that runs on this phone: its settings, its starts and stops, and the checks while the app sleeps.
import { walletdBase, walletdBearer } from '../connection/walletdBase';
import { ensureWalletToken } from '../connection/walletTokens';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { pageLocks } from '../platform/lock';
import { phonePlugin } from '../platform/phoneShell';
import type { BackgroundSyncConfig } from '../platform/phoneShellMessages';
import { platformKind } from '../platform/platformKind';
import { torOnlyChosen } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { getStored, removeStored, setStored } from '../platform/storage';
import { balancesHidden, onBalancesHiddenChange } from './hideBalances';
import {
  engineArgs,
  type EngineSettings,
  exitHistoryText,
  firstNodes,
  isHintDue,
  type KeepAliveHint,
  nodeHost,
  normalizeNodeAddr,
  ORBOT_SOCKS,
} from './phoneServiceModel';
import { loadLocalTxs, quietUntil } from './sentLog';

export const PUBLIC_EMBEDDED_NODES = settings.publicNodes;
export const DEFAULT_EMBEDDED_NODE = PUBLIC_EMBEDDED_NODES[0] ?? '';
export const DEFAULT_CHAIN_FILES_URL = settings.chainFiles;

/** Fetching the chain's history from files rather than from a node. */
export interface FastSyncSetting {
  on: boolean;
  url: string;
}

const CHOSEN = 'wallet_service_embedded';
const NODE = 'wallet_embedded_node';
const BACKUP_NODE = 'wallet_embedded_node_backup';
const USING_BACKUP = 'wallet_embedded_node_using_backup';
const NODES_SEEDED = 'wallet_embedded_nodes_seeded_v3';
const TOR = 'wallet_embedded_tor';
const FAST_SYNC = 'wallet_embedded_fast_sync';
const CHAIN_FILES = 'wallet_embedded_chain_files_url';
const VERBOSE = 'wallet_embedded_debug';
const STARTED = 'wallet_embedded_started';
const BACKGROUND = 'bg_sync_enabled';

const engine = () => phonePlugin('EmbeddedEngine');

/** One after the other, each with what holds when its turn comes. */
const inTurn = pageLocks();

// --- Whether it is there, and chosen

export function embeddedAvailable(): boolean {
  return ['android', 'ios'].includes(platformKind());
}

/** The wallet uses it. */
export function embeddedChosen(): boolean {
  return embeddedAvailable() && isOn(CHOSEN);
}

/** Without it, Tor for everything ends too. */
export function setEmbeddedChosen(on: boolean): void {
  store(CHOSEN, on && '1');
  if (!on) setEmbeddedTor(false);
}

let busy = false;

/** A payment is under way: the service may answer late, and the page must stay. */
export function engineBusy(): boolean {
  return busy;
}

export function setEngineBusy(on: boolean): void {
  busy = on;
}

/** Whoever loads the page again waits for this, or a payment is cut off. */
export async function engineIdle(): Promise<void> {
  while (engineBusy()) await clock.sleep(1_000);
}

// --- Settings

/** The node in use: the first choice, or the backup while that one fails. */
export function embeddedNode(): string {
  return (isOn(USING_BACKUP) && embeddedBackupNode()) || embeddedPrimaryNode();
}

export function embeddedPrimaryNode(): string {
  seedNodes();
  return normalizeNodeAddr(getStored(NODE) ?? '') || DEFAULT_EMBEDDED_NODE;
}

/** "" for none. */
export function embeddedBackupNode(): string {
  seedNodes();
  return normalizeNodeAddr(getStored(BACKUP_NODE) ?? '');
}

function seedNodes(): void {
  if (getStored(NODES_SEEDED) !== undefined) return;
  setStored(NODES_SEEDED, '1');
  const stored = { primary: getStored(NODE), backup: getStored(BACKUP_NODE) };
  const { primary, backup } = firstNodes(stored, PUBLIC_EMBEDDED_NODES, settings.formerPublicNodes);
  store(NODE, primary);
  store(BACKUP_NODE, backup);
}

export function setEmbeddedNode(text: string): void {
  choose('node');
  store(NODE, normalizeNodeAddr(text));
  removeStored(USING_BACKUP);
}

export function setEmbeddedBackupNode(text: string): void {
  const node = normalizeNodeAddr(text);
  store(BACKUP_NODE, node);
  if (!node) removeStored(USING_BACKUP);
}

export function embeddedUsingBackup(): boolean {
  return isOn(USING_BACKUP) && embeddedBackupNode() !== '';
}

/** Changes to the other node and gives it; nothing when there is none. */
export function rotatePublicNode(): string | undefined {
  if (!embeddedBackupNode()) return undefined;
  choose('node');
  store(USING_BACKUP, !isOn(USING_BACKUP) && '1');
  return embeddedNode();
}

/** Gives whether one was written in another form. */
export function repairStoredNodeAddrs(): boolean {
  const repaired = [NODE, BACKUP_NODE].filter((key) => {
    const node = normalizeNodeAddr(getStored(key) ?? '');
    if (!node || node === getStored(key)) return false;
    setStored(key, node);
    return true;
  });
  return repaired.length > 0;
}

/** One of this deployment's own. */
export function isPublicVeshNode(address: string): boolean {
  const host = nodeHost(address);
  const { webDomain, formerPublicNodes } = settings;
  return (
    (webDomain !== '' && `.${host}`.endsWith(`.${webDomain}`)) ||
    [...PUBLIC_EMBEDDED_NODES, ...formerPublicNodes].some((node) => nodeHost(node) === host)
  );
}

/** It reaches its node through Tor. The whole app then keeps off the open internet. */
export const embeddedTor = torOnlyChosen;

export function setEmbeddedTor(on: boolean): void {
  choose('tor');
  store(TOR, on && '1');
}

export function embeddedFastSync(): boolean {
  return getStored(FAST_SYNC) !== '0';
}

export function setEmbeddedFastSync(on: boolean): void {
  choose('fast');
  store(FAST_SYNC, !on && '0');
}

/** "" for the default. */
export function embeddedChainFilesUrl(): string {
  return getStored(CHAIN_FILES) ?? '';
}

export function setEmbeddedChainFilesUrl(url: string): void {
  choose('fastUrl');
  store(CHAIN_FILES, normalizeChainFilesUrl(url));
}

export function normalizeChainFilesUrl(url: string): string {
  const address = url.trim().replace(/\/+$/, '');
  return address === DEFAULT_CHAIN_FILES_URL ? '' : address;
}

export function validChainFilesUrl(url: string): boolean {
  return /^(?:https?:\/\/[^\s/]+(?:\/\S*)?)?$/i.test(normalizeChainFilesUrl(url));
}

export function embeddedDebugChosen(): boolean {
  return isOn(VERBOSE);
}

export function setEmbeddedDebug(on: boolean): void {
  store(VERBOSE, on && '1');
}

const isOn = (key: string) => getStored(key) === '1';

function store(key: string, text: string | false | undefined): void {
  if (text) setStored(key, text);
  else removeStored(key);
}

// --- Starts and stops

interface Call {
  /** What it asks for beside what is stored. */
  wish: Partial<EngineSettings>;
  /** The engine was stopped since. */
  isVoid: boolean;
}

/** Those that wait for the engine. */
const calls = new Set<Call>();

/** Whatever the user sets now holds over what earlier calls have asked for. */
function choose(name: keyof EngineSettings): void {
  for (const { wish } of calls) delete wish[name];
}

/**
 * Has the engine run with these settings, where none are given with the stored ones, and gives its address. Settings
 * are kept once it runs with them; the node at once, unless it is not to be remembered.
 */
export async function ensureEmbedded(node = '', tor?: boolean, remember = true, fast?: FastSyncSetting): Promise<string> {
  if (!embeddedAvailable()) throw new Error(t('embedded.unavailable'));
  // An engine of which nothing is known was started with what is stored.
  if (getStored(STARTED) === undefined) recordStart(storedSettings());
  if (repairStoredNodeAddrs()) recordStart(undefined);

  const nodeAddr = normalizeNodeAddr(node);
  if (nodeAddr && remember) setEmbeddedNode(nodeAddr);
  const wish = {
    ...(nodeAddr && { node: nodeAddr }),
    ...(tor !== undefined && { tor }),
    ...(fast && { fast: fast.on, fastUrl: normalizeChainFilesUrl(fast.url) }),
  };
  const call = { wish, isVoid: false };
  calls.add(call);
  try {
    return await inTurn('engine', () => serve(call));
  } finally {
    calls.delete(call);
  }
}

async function serve(call: Call): Promise<string> {
  while (!call.isVoid) {
    const wanted = { ...storedSettings(), ...call.wish };
    let port = await reusablePort(wanted);
    if (!port && !call.isVoid) port = await startEngine(wanted);
    if (!port || call.isVoid) break;
    keep(call.wish);
    // The user may have chosen otherwise while it started.
    if (JSON.stringify(wanted) === JSON.stringify({ ...storedSettings(), ...call.wish })) return `http://127.0.0.1:${port}`;
  }
  throw new Error('engine returned no port');
}

function storedSettings(): EngineSettings {
  return { node: embeddedNode(), tor: embeddedTor(), fast: embeddedFastSync(), fastUrl: embeddedChainFilesUrl() };
}

function keep({ tor, fast, fastUrl }: Partial<EngineSettings>): void {
  if (tor !== undefined) store(TOR, tor && '1');
  if (fast !== undefined) store(FAST_SYNC, !fast && '0');
  if (fastUrl !== undefined) store(CHAIN_FILES, fastUrl);
}

/** Stops an engine that runs with other settings. */
async function reusablePort(wanted: EngineSettings): Promise<number | undefined> {
  const { running, port } = await engine()
    .status()
    .catch(() => ({ running: false, port: 0 }));
  if (running && port > 0 && runsWith(wanted)) return port;
  if (running) await stopEngine();
  return undefined;
}

async function startEngine(wanted: EngineSettings): Promise<number | undefined> {
  recordStart(undefined);
  const { port } = await engine().start(engineArgs(wanted, platformKind()));
  if (!port) return undefined;
  recordStart(wanted);
  setEngineDebugLogs(embeddedDebugChosen());
  return port;
}

const stopEngine = () =>
  engine()
    .stop()
    .catch(() => {}); // one that goes on is found running the next time

/**
 * What the engine was started with; undefined while nobody can tell, so that it is started anew. It outlives the page,
 * as the engine does: one that runs in the clear must not be taken for one that uses Tor.
 */
function recordStart(started: EngineSettings | undefined): void {
  removeStored(STARTED); // storage that is full would keep the old one
  setStored(STARTED, started ? JSON.stringify(started) : '');
}

const runsWith = (wanted: EngineSettings) => getStored(STARTED) === JSON.stringify(wanted);

/** Calls that still wait for the engine fail. */
export async function stopEmbedded(): Promise<void> {
  if (!embeddedAvailable()) return;
  // A start that hangs would keep its turn: the engine hears of the stop at once.
  const early = calls.size > 0 && stopEngine();
  for (const call of calls) call.isVoid = true;
  await inTurn('engine', async () => {
    await early;
    await stopEngine();
  });
}

let hint: KeepAliveHint | undefined;

/** Asks the system to let it work while the wallet catches up. To be called with every status. */
export function engineKeepAlive(on: boolean): void {
  const now = clock.now();
  if (!embeddedChosen() || !isHintDue(hint, on, now)) return;
  const sent = { on, at: now };
  hint = sent;
  engine()
    .keepAlive({ on })
    .catch(() => {
      if (hint === sent) hint = undefined; // sent again with the next status
    });
}

export function setEngineDebugLogs(on: boolean): void {
  if (!embeddedAvailable()) return;
  engine()
    .setDebugLogs({ on })
    .catch(() => {}); // its log stays as it was
}

// --- Its log

/** How the app ended before; "" where nobody knows. */
export async function engineExitHistory(): Promise<string> {
  if (!embeddedAvailable()) return '';
  return engine()
    .lastExit()
    .then(exitHistoryText)
    .catch(() => '');
}

export async function rawEngineLogText(): Promise<string> {
  if (!embeddedChosen()) return '';
  return engine()
    .logs()
    .then(({ text }) => text)
    .catch(() => '');
}

/** Whoever has a whole token can read the wallet. */
export function scrubWalletTokens(text: string, tokens: readonly string[]): string {
  const longestFirst = tokens.filter((token) => token.length >= 16).sort((a, b) => b.length - a.length);
  return longestFirst.reduce((masked, token) => masked.replaceAll(token, `${token.slice(0, 6)}…[redacted]`), text);
}

// --- Checks for payments while the app sleeps

const background = () => phonePlugin('BackgroundSync');

export function backgroundSyncAvailable(): boolean {
  return platformKind() === 'android';
}

export function backgroundSyncEnabled(): boolean {
  return backgroundSyncAvailable() && isOn(BACKGROUND);
}

export async function enableBackgroundSync(): Promise<void> {
  await inTurn('background', async () => {
    await background().configure(backgroundConfig());
    await background().enable();
    setStored(BACKGROUND, '1');
  });
}

export async function disableBackgroundSync(): Promise<void> {
  await inTurn('background', async () => {
    await background().disable();
    removeStored(BACKGROUND);
  });
}

/** The phone keeps nothing of the wallet for it. */
export async function forgetBackgroundSync(): Promise<void> {
  if (!backgroundSyncAvailable()) return;
  await inTurn('background', async () => {
    await background()
      .forget()
      .catch(() => {});
    removeStored(BACKGROUND);
  });
}

/** To be called after anything changed that the checks go by. */
export async function refreshBackgroundSync(): Promise<void> {
  await inTurn('background', async () => {
    if (!backgroundSyncEnabled()) return;
    await background()
      .configure(backgroundConfig())
      .catch(() => {}); // they go on as before
  });
}

/** Amounts that are hidden must not show in notifications either. Gives the function that ends it. */
export function hideAmountsInBackground(): () => void {
  return onBalancesHiddenChange(() => void refreshBackgroundSync());
}

function backgroundConfig(): BackgroundSyncConfig {
  return {
    baseUrl: walletdBase(),
    token: ensureWalletToken(),
    bearer: walletdBearer(),
    quietUntil: quietUntil(loadLocalTxs()),
    hideAmounts: balancesHidden(),
    embedded: embeddedChosen(),
    node: embeddedNode(),
    ...(embeddedTor() && { socks: ORBOT_SOCKS }),
  };
}
