// Starts, stops and questions the wallet service that runs on this phone.
import {
  engineArgs,
  type EngineSettings,
  exitHistoryText,
  isHintDue,
  type KeepAliveHint,
  normalizeNodeAddr,
} from '../connection/phoneServiceModel';
import {
  embeddedAvailable,
  embeddedChosen,
  embeddedDebugChosen,
  type FastSyncSetting,
  keepSettings,
  normalizeChainFilesUrl,
  repairStoredNodeAddrs,
  setEmbeddedChosen,
  storedSettings,
  wishes,
} from '../connection/phoneServiceSettings';
import { setWalletdBase, setWalletdBearer } from '../connection/walletdBase';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { pageLocks } from '../platform/lock';
import { phonePlugin } from '../platform/phoneShell';
import { platformKind } from '../platform/platformKind';
import { unlessAborted } from '../platform/settled';
import { getStored, removeStored, setStored } from '../platform/storage';
import { refreshBackgroundSync } from './backgroundSync';
import { engineBusy } from './engineBusy';

const STARTED = 'wallet_embedded_started';

const engine = () => phonePlugin('EmbeddedEngine');

/** One after the other, each with what holds when its turn comes. */
const inTurn = pageLocks();

/** How often it was stopped. */
let stops = 0;

/** What is left out stays as it is stored. */
export interface PhoneServiceWish {
  /** Whatever names a node; "" for the stored one. */
  node?: string;
  tor?: boolean;
  fastSync?: FastSyncSetting;
  /** Given up: what comes later changes nothing. */
  signal?: AbortSignal | undefined;
}

/**
 * Has the engine run, and the wallet use it, and gives its address. What was asked for is stored once the engine runs
 * with it. A payment under way keeps the service that it began with.
 */
export async function ensureEmbedded({ node = '', tor, fastSync, signal }: PhoneServiceWish = {}): Promise<string> {
  if (!embeddedAvailable()) throw new Error(t('embedded.unavailable'));
  // An engine of which nothing is known was started with what is stored.
  if (getStored(STARTED) === undefined) recordStart(storedSettings());
  if (repairStoredNodeAddrs()) recordStart(undefined);

  const nodeAddr = normalizeNodeAddr(node);
  const wish = {
    ...(nodeAddr && { node: nodeAddr }),
    ...(tor !== undefined && { tor }),
    ...(fastSync && { fast: fastSync.on, fastUrl: normalizeChainFilesUrl(fastSync.url) }),
  };
  const stopsBefore = stops;
  const isOver = () => stops > stopsBefore || signal?.aborted === true;
  wishes.add(wish);
  const served = inTurn('engine', () => serve(wish, isOver)).finally(() => wishes.delete(wish));
  return unlessAborted(served, signal);
}

/** For when the user wants other settings: if the engine does not start with them, the wallet goes on as before. */
export async function changePhoneService(wish: PhoneServiceWish): Promise<void> {
  try {
    await ensureEmbedded(wish);
  } catch (error) {
    void stopEmbedded(); // what still starts must not go on
    if (embeddedChosen()) void ensureEmbedded().catch(() => {}); // the status loop tries again
    throw error;
  }
}

async function serve(wish: Partial<EngineSettings>, isOver: () => boolean): Promise<string> {
  while (!isOver()) {
    const wanted = { ...storedSettings(), ...wish };
    let port = await reusablePort(wanted, isOver);
    if (!port && !isOver()) port = await startEngine(wanted);
    if (!embeddedChosen()) await paymentEnds(isOver);
    if (!port || isOver()) break;
    keepSettings(wish);
    // The user may have chosen otherwise while it started.
    if (JSON.stringify(wanted) === JSON.stringify({ ...storedSettings(), ...wish })) return useIt(`http://127.0.0.1:${port}`);
  }
  throw new Error('engine returned no port');
}

function useIt(url: string): string {
  setEmbeddedChosen(true);
  setWalletdBase(url);
  setWalletdBearer('');
  void refreshBackgroundSync();
  return url;
}

/** Stops an engine that runs with other settings. */
async function reusablePort(wanted: EngineSettings, isOver: () => boolean): Promise<number | undefined> {
  const { running, port } = await engine()
    .status()
    .catch(() => ({ running: false, port: 0 }));
  if (running && port > 0 && runsWith(wanted)) return port;
  if (!running) return undefined;
  await paymentEnds(isOver);
  if (!isOver()) await stopEngine();
  return undefined;
}

async function paymentEnds(isOver: () => boolean): Promise<void> {
  while (engineBusy() && !isOver()) await clock.sleep(1_000);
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
