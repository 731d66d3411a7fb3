// How the wallet's scan goes on: made from the answers of the status loop, for the log and for the screens.
import { clock } from './clock';
import { isVerboseLogging, logEvent } from './eventLog';
import type { Fields } from './scrub';

/** Blocks at the tip that are held back until they have settled. */
export const SETTLE_MARGIN = 200;
/** More of them don't count as lag either. */
const SETTLE_EXTRA = 64;
const MOST_SAMPLES = 120;
const STALL_WINDOW_SECS = 20;
const PROGRESS_INTERVAL_MS = 15_000;

interface ScanSample {
  at: number;
  scanned: number;
  tip: number;
}

export interface SyncRate {
  /** Blocks up to the tip. */
  behind: number;
  /** Of these, the ones that could have been scanned by now. */
  lag: number;
  blocksPerSec?: number;
  etaSecs?: number;
  windowSecs: number;
  samples: number;
  stalled: boolean;
}

export type SyncState = 'no_wallet' | 'loading' | 'node_down' | 'syncing' | 'stalled' | 'warming' | 'synced' | 'unreachable';

/** What is read of the wallet service's status. */
export interface SyncStatus {
  has_wallet?: boolean;
  loading?: boolean;
  node_connected?: boolean;
  synced?: boolean;
  spend_ready?: boolean;
  scanned_blocks?: number;
  daa_score?: number;
  chain_len?: number;
  note_count?: number;
  warming?: boolean;
  warming_pct?: number;
  warming_eta_secs?: number;
  missing_history?: boolean;
}

/** Oldest first, all from one wallet service. */
let samples: ScanSample[] = [];
let service = '';
let current: { state: SyncState; since: number } | undefined;
let lastProgressAt = -Infinity;
let firstProgress: { at: number; scanned: number } | undefined;
let wasSynced = false;
let failures = 0;
let failingSince = 0;

/** `key` names the wallet service; another one begins anew. */
export function addScanSample(scanned: number, tip: number, key = '', now = clock.now()): void {
  if (!Number.isFinite(scanned) || !Number.isFinite(tip) || scanned < 0) return;
  const newest = samples.at(-1);
  // Scanned going backwards is a rescan, or another wallet.
  if (key !== service || (newest && scanned < newest.scanned)) samples = [];
  service = key;
  samples = [...samples, { at: now, scanned, tip }].slice(-MOST_SAMPLES);
}

export function syncRate(): SyncRate {
  const [oldest, newest] = [samples[0], samples.at(-1)];
  const behind = newest ? Math.max(0, newest.tip - newest.scanned) : 0;
  const lag = Math.max(0, behind - SETTLE_MARGIN - SETTLE_EXTRA);
  const known = { behind, lag, samples: samples.length };
  if (!oldest || !newest || newest.at <= oldest.at) return { ...known, windowSecs: 0, stalled: false };

  const windowSecs = (newest.at - oldest.at) / 1_000;
  const blocksPerSec = (newest.scanned - oldest.scanned) / windowSecs;
  const stalled = windowSecs >= STALL_WINDOW_SECS && blocksPerSec <= 0 && lag > 0;
  const eta = lag > 0 && blocksPerSec > 0 ? { etaSecs: lag / blocksPerSec } : {};
  return { ...known, blocksPerSec, ...eta, windowSecs, stalled };
}

export function syncStateOf(status: SyncStatus, stalled: boolean): SyncState {
  if (!status.has_wallet) return 'no_wallet';
  if (status.loading) return 'loading';
  if (status.node_connected === false) return 'node_down';
  if (status.synced) return status.warming ? 'warming' : 'synced';
  return stalled ? 'stalled' : 'syncing';
}

/** Logs what a status says about the scan, as far as it is news. */
export function recordSyncProgress(status: SyncStatus): void {
  const now = clock.pageNow();
  if (failures > 0) {
    logEvent('sync', 'poll_recovered', { failures }, { dur: now - failingSince });
    failures = 0;
  }
  const rate = syncRate();
  const { scanned_blocks: scanned = 0, daa_score = 0, chain_len = 0 } = status;
  const place = { scanned, tip: Math.max(daa_score, chain_len), behind: rate.behind, lag: rate.lag };
  logSyncState(syncStateOf(status, rate.stalled), place);

  if (!status.has_wallet) return;
  if (!status.loading) firstProgress ??= { at: now, scanned };
  if (isVerboseLogging() || now - lastProgressAt >= PROGRESS_INTERVAL_MS) {
    lastProgressAt = now;
    logEvent('sync', 'progress', { ...place, ...progressFields(status, rate) });
  }
  if (status.synced && !wasSynced) {
    wasSynced = true;
    const sinceFirst = firstProgress && {
      since_first_progress_ms: Math.round(now - firstProgress.at),
      blocks_scanned: Math.max(0, scanned - firstProgress.scanned),
    };
    logEvent('sync', 'synced', { since_boot_ms: Math.round(now), ...sinceFirst });
  }
}

function progressFields(status: SyncStatus, { blocksPerSec, etaSecs, windowSecs }: SyncRate): Fields {
  return {
    settle_margin: SETTLE_MARGIN,
    bps: tenths(blocksPerSec),
    eta_s: etaSecs && Math.round(etaSecs),
    window_s: Math.round(windowSecs),
    synced: status.synced,
    spend_ready: status.spend_ready,
    notes: status.note_count,
    warming_pct: tenths(status.warming_pct),
    warming_eta_s: status.warming_eta_secs,
    node: status.node_connected,
    missing_history: status.missing_history || undefined,
  };
}

const tenths = (value: number | undefined) => value && Math.round(value * 10) / 10;

/** `kind`: "timeout", "unreachable", "unauthorized", "http_502", or the error's name. */
export function notePollFailure(kind: string): void {
  if (failures === 0) failingSince = clock.pageNow();
  failures += 1;
  if (failures === 1 || failures === 5 || failures % 60 === 0) {
    logEvent('sync', 'poll_failed', { kind, streak: failures }, { lvl: failures >= 5 ? 'warn' : 'info' });
  }
  if (failures === 5) logSyncState('unreachable', { kind });
}

const TROUBLE: readonly SyncState[] = ['stalled', 'node_down', 'unreachable'];

function logSyncState(state: SyncState, fields: Fields): void {
  if (state === current?.state) return;
  const now = clock.pageNow();
  const before = current && { prev: current.state, prev_ms: Math.round(now - current.since) };
  current = { state, since: now };
  logEvent('sync', 'state', { state, ...before, ...fields }, { lvl: TROUBLE.includes(state) ? 'warn' : 'info' });
}

/** 21118204 as "21,118,204". */
export function formatCount(count: number): string {
  return Math.round(count).toLocaleString('en-US');
}

export function formatEtaSecs(secs: number | undefined): string {
  if (secs === undefined || !Number.isFinite(secs) || secs < 0) return '—';
  const whole = Math.round(secs);
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0');
  if (whole < 60) return `${whole}s`;
  if (whole < 3_600) return `${Math.floor(whole / 60)}m ${twoDigits(whole % 60)}s`;
  return `${Math.floor(whole / 3_600)}h ${twoDigits((whole % 3_600) / 60)}m`;
}

export function formatBlockRate(blocksPerSec: number | undefined): string {
  if (blocksPerSec === undefined || !Number.isFinite(blocksPerSec)) return '—';
  if (blocksPerSec <= 0) return '0 blk/s';
  return `${blocksPerSec < 10 ? blocksPerSec.toFixed(1) : Math.round(blocksPerSec)} blk/s`;
}
