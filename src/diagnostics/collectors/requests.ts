// Times every request and every command to the desktop host. Callers get exactly what they would get without it.
import { clock, every } from '../../platform/clock';
import { isVerboseLogging, logEvent } from '../../platform/eventLog';
import {
  flushNetSummary,
  isUntimedSignal,
  NET_SUMMARY_WINDOW_MS,
  recordRequest,
  type RequestInfo,
} from '../../platform/requestRecords';
import { normalizeError } from '../../platform/scrub';

/** The log's own commands would feed it with itself; the transport records the wallet's requests, and knows more. */
const UNLOGGED_COMMANDS = ['diag_append', 'diag_config', 'diag_set_level', 'diag_stats', 'wallet_api_request'];
/** Screens send these every few seconds. */
const POLL_COMMANDS = [
  'service_logs',
  'control_config',
  'node_status',
  'walletd_status',
  'mining_status',
  'self_host_status',
  'public_explorer_get',
];
/** A desktop shell may carry its commands by `fetch`: they are timed as commands. */
const COMMAND_URL = /^(?:ipc:|https?:\/\/ipc\.localhost\b)/i;

export function instrumentFetch(signal: AbortSignal): void {
  const platformFetch = globalThis.fetch;
  if (!platformFetch) return;

  globalThis.fetch = (input, options) => {
    const request = input instanceof Request ? input : undefined;
    const stop = options?.signal ?? request?.signal;
    const url = input instanceof Request ? input.url : input.toString();
    const answer = platformFetch.call(globalThis, input, options);
    if ((stop && isUntimedSignal(stop)) || COMMAND_URL.test(url)) return answer;

    const start = clock.pageNow();
    const method = (options?.method ?? request?.method ?? 'GET').toUpperCase();
    const record = (facts: Pick<RequestInfo, 'status' | 'bytes' | 'outcome' | 'err'>) =>
      recordRequest({ kind: 'fetch', method, url, ms: clock.pageNow() - start, ...facts });
    // Beside the caller's own promise: a failure here would otherwise be reported as one that nobody caught.
    answer.then(
      ({ ok, status, headers }) =>
        record({ status, bytes: Number(headers.get('content-length')) || undefined, outcome: ok ? 'ok' : 'http' }),
      (failure) => record({ outcome: stop?.aborted ? 'aborted' : 'unreachable', err: normalizeError(failure).name }),
    );
    return answer;
  };
  signal.addEventListener('abort', () => (globalThis.fetch = platformFetch));
}

export function instrumentHostCommands(signal: AbortSignal): void {
  const bridge = globalThis.veshDesktop;
  if (!bridge) return;
  const invoke = bridge.invoke.bind(bridge);

  bridge.invoke = (command, args) => {
    const answer = invoke(command, args);
    if (UNLOGGED_COMMANDS.includes(command)) return answer;
    const start = clock.pageNow();
    answer.then(
      (result) => recordCommand(command, clock.pageNow() - start, result),
      (refusal) => {
        const fields = { cmd: command, outcome: 'error', msg: normalizeError(refusal).message };
        logEvent('net', 'ipc', fields, { dur: clock.pageNow() - start, lvl: 'warn' });
      },
    );
    return answer;
  };
  signal.addEventListener('abort', () => (bridge.invoke = invoke));
}

function recordCommand(command: string, ms: number, result: unknown): void {
  if (POLL_COMMANDS.includes(command) && !isVerboseLogging()) {
    recordRequest({ kind: 'ipc', method: 'IPC', path: `/${command}`, host: 'ipc', route: 'ipc', ms, outcome: 'ok' });
    return;
  }
  const bytes = typeof result === 'string' ? result.length : undefined;
  logEvent('net', 'ipc', { cmd: command, outcome: 'ok', bytes }, { dur: ms });
}

export function startNetSummaries(signal: AbortSignal): void {
  void every(NET_SUMMARY_WINDOW_MS, flushNetSummary, signal);
}
