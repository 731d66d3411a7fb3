// The start of the log: what collects, where it is kept, and the first records.
import { onWalletsChange } from '../connection/walletChanges';
import { knownWalletTokens } from '../connection/walletRegistry';
import { clock } from '../platform/clock';
import type { DiagConfig } from '../platform/desktopHostMessages';
import { logError, logEvent } from '../platform/eventLog';
import { platformKind } from '../platform/platformKind';
import { type Fields, normalizeError } from '../platform/scrub';
import { setKnownTokens } from '../platform/scrubText';
import { keepProcessUptime, sinceProcessMs } from '../platform/startMarks';
import { envRecord } from './collectors/environment';
import { collectInteraction } from './collectors/interaction';
import { collectLifecycle } from './collectors/lifecycle';
import { collectPerf } from './collectors/performance';
import { instrumentFetch, instrumentHostCommands, startNetSummaries } from './collectors/requests';
import { ingestNativeRecord, scheduleEngineLogPoll, setProcessStart } from './engineLines';
import { connectDiagSink } from './sinks';
import { jsStartMs, keepSinkInfo } from './startFacts';
import { runDiagTour } from './tour';

const COLLECTORS: Record<string, (signal: AbortSignal) => void> = {
  interaction: collectInteraction,
  lifecycle: collectLifecycle,
  fetch: instrumentFetch,
  ipc: instrumentHostCommands,
  perf: collectPerf,
  net_summary: startNetSummaries,
};
/** How long an action of the user is named in what follows it. */
const ACTION_WINDOW_MS = 5_000;
const LONGEST_STORE_WAIT_MS = 10_000;
/** The answer took its time to come, and the engine may write its times in whole seconds. */
const START_SLACK_MS = 2_000;

let started = false;

/** Works until the signal aborts, usually for as long as the page is open. Never fails; a second call does nothing. */
export async function startDiagnostics(signal = new AbortController().signal): Promise<void> {
  if (started) return;
  started = true;
  const learnTokens = () => setKnownTokens(knownWalletTokens());
  learnTokens();
  signal.addEventListener('abort', onWalletsChange(learnTokens));

  for (const [name, collect] of Object.entries(COLLECTORS)) install(name, collect, signal);
  const info = await connect();

  const native = sinceProcessMs(0);
  const starts = { start_kind: info?.startKind, js_start_ms: Math.round(jsStartMs), native_before_js_ms: native };
  logEvent('app', 'boot', { ...starts, aid_window_ms: ACTION_WINDOW_MS, ...navigationTiming() });
  logEvent('app', 'env', { ...envRecord(), ...info?.env });
  if (info?.prevUnclean) logEvent('app', 'prev_unclean', {}, { lvl: 'warn' });
  void scheduleEngineLogPoll(signal);
  if (info?.tour) void runDiagTour(signal);
}

function install(name: string, collect: (signal: AbortSignal) => void, signal: AbortSignal): void {
  try {
    collect(signal);
  } catch (error) {
    const { name: err, message: msg } = normalizeError(error);
    // Some shells don't let their bridge be changed.
    const lvl = name === 'ipc' ? 'info' : 'error';
    logEvent('diag', 'collector_unavailable', { collector: name, err, msg }, { lvl });
  }
}

/** Without a store that answers, the log stays in memory. */
async function connect(): Promise<DiagConfig | undefined> {
  const tooLate = clock.sleep(LONGEST_STORE_WAIT_MS).then(() => {
    throw new Error('The log store does not answer.');
  });
  try {
    const info = await Promise.race([connectDiagSink(ingestNativeRecord), tooLate]);
    keepSinkInfo(info);
    const isShell = platformKind() !== 'web';
    keepProcessUptime(isShell ? info.procUptimeMs : undefined);
    if (isShell) setProcessStart(clock.now() - info.procUptimeMs - START_SLACK_MS);
    return info;
  } catch (error) {
    keepProcessUptime(undefined);
    logError('diag', 'sink_failed', error);
    return undefined;
  }
}

function navigationTiming(): Fields {
  const [page] = (performance.getEntriesByType?.('navigation') ?? []) as PerformanceNavigationTiming[];
  if (!page) return {};
  const reached = (ms: number) => (ms > 0 ? Math.round(ms) : undefined);
  return {
    dom_interactive_ms: reached(page.domInteractive),
    dcl_ms: reached(page.domContentLoadedEventEnd),
    load_ms: reached(page.loadEventEnd),
    nav_type: page.type,
  };
}
