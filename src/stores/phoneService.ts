// Starts, stops and questions the wallet service that runs on this phone.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { pageLocks } from '../platform/lock';
import { phonePlugin } from '../platform/phoneShell';
import { platformKind } from '../platform/platformKind';
import { getStored, removeStored, setStored } from '../platform/storage';
import {
  engineArgs,
  type EngineSettings,
  exitHistoryText,
  isHintDue,
  type KeepAliveHint,
  normalizeNodeAddr,
} from './phoneServiceModel';
import {
  embeddedAvailable,
  embeddedChosen,
  embeddedDebugChosen,
  type FastSyncSetting,
  keepSettings,
  normalizeChainFilesUrl,
  repairStoredNodeAddrs,
  setEmbeddedNode,
  storedSettings,
  wishes,
} from './phoneServiceSettings';

const STARTED = 'wallet_embedded_started';

const engine = () => phonePlugin('EmbeddedEngine');

/** One after the other, each with what holds when its turn comes. */
const inTurn = pageLocks();

/** How often it was stopped. */
let stops = 0;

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
  const stopsBefore = stops;
  wishes.add(wish);
  try {
    return await inTurn('engine', () => serve(wish, () => stops > stopsBefore));
  } finally {
    wishes.delete(wish);
  }
}

async function serve(wish: Partial<EngineSettings>, isStopped: () => boolean): Promise<string> {
  while (!isStopped()) {
    const wanted = { ...storedSettings(), ...wish };
    let port = await reusablePort(wanted);
    if (!port && !isStopped()) port = await startEngine(wanted);
    if (!port || isStopped()) break;
    keepSettings(wish);
    // The user may have chosen otherwise while it started.
    if (JSON.stringify(wanted) === JSON.stringify({ ...storedSettings(), ...wish })) return `http://127.0.0.1:${port}`;
  }
  throw new Error('engine returned no port');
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
  const early = wishes.size > 0 && stopEngine();
  stops += 1;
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
