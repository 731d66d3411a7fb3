// What a run of the app comes down to: made from its log for the diagnostics screen and the head of every export.
import type { DiagRecord } from '../platform/eventLog';
import { percentile } from '../platform/requestRecords';

type Figure = number | undefined;

export interface DiagSummary {
  events: number;
  since: string | undefined;
  errors: number;
  warnings: number;
  /** The newest first. */
  lastErrors: { t: string; cat: string; ev: string; msg: string | undefined }[];
  sync: {
    state: string | undefined;
    /** Blocks per second: the latest figure, and the mean. */
    bps: Figure;
    avgBps: Figure;
    behind: Figure;
    lag: Figure;
    timeToSyncedMs: Figure;
    usPerAction: Figure;
    usPerLeaf: Figure;
    stages: Record<string, number> | undefined;
    lastLoad: Record<string, number> | undefined;
    fetchPct: Figure;
    fetchMsPerPage: Figure;
    ingestMsPerPage: Figure;
  };
  /** The slowest first, in milliseconds. */
  screens: { screen: string; n: number; p50: number; p95: number; max: number }[];
  endpoints: { key: string; n: number; p50: number; p95: number; errors: number }[];
  sends: { n: number; lastTotalMs: Figure; lastProveMs: Figure; lastSignMs: Figure; lastSubmitMs: Figure };
  longTasks: number;
  worstLagMs: number;
}

/** The records of a category with one of these names, the oldest first. */
type Find = (cat: string, ...evs: string[]) => DiagRecord[];

/** Records come with the oldest first. */
export function summarizeDiagEvents(records: readonly DiagRecord[]): DiagSummary {
  const find: Find = (cat, ...evs) => records.filter((record) => record.cat === cat && evs.includes(record.ev));
  const lastDur = (ev: string) => find('send', ev).at(-1)?.dur;
  const errors = records.filter(({ lvl }) => lvl === 'error');
  return {
    events: records.length,
    since: records[0]?.t,
    errors: errors.length,
    warnings: records.filter(({ lvl }) => lvl === 'warn').length,
    lastErrors: errors.slice(-5).reverse().map(errorLine),
    sync: syncFigures(find),
    screens: slowest(screenTimes(find('nav', 'screen'))),
    endpoints: slowest(endpointTimes(find('net', 'req', 'summary'))),
    sends: {
      n: find('send', 'done').length,
      lastTotalMs: lastDur('done'),
      lastProveMs: lastDur('prepare'),
      lastSignMs: lastDur('sign'),
      lastSubmitMs: lastDur('submit'),
    },
    longTasks: find('perf', 'longtask').length,
    worstLagMs: Math.max(0, ...figures(find('perf', 'loop_lag'), 'lag_ms')),
  };
}

function errorLine({ t, cat, ev, msg, err }: DiagRecord) {
  return { t, cat, ev, msg: [msg, err].find((one): one is string => typeof one === 'string') };
}

function syncFigures(find: Find): DiagSummary['sync'] {
  const progress = find('sync', 'progress');
  const speeds = figures(progress, 'bps');
  const stages = find('sync', 'stage_stats');
  const costs = find('sync', 'scan_cost', 'stage_stats').map((record) => ({
    perAction: record['us_per_action'] ?? record['decrypt_us_per_action'],
  }));
  const pages = find('sync', 'page_pipeline').at(-1);
  const state = find('sync', 'state').at(-1)?.['state'];
  return {
    state: typeof state === 'string' ? state : undefined,
    bps: speeds.at(-1),
    avgBps: speeds.length > 0 ? Math.round((10 * speeds.reduce((sum, bps) => sum + bps)) / speeds.length) / 10 : undefined,
    behind: figure(progress.at(-1)?.['behind']),
    lag: figure(progress.at(-1)?.['lag']),
    timeToSyncedMs: figure(find('sync', 'synced').at(-1)?.['since_boot_ms']),
    usPerAction: figures(costs, 'perAction').at(-1),
    usPerLeaf: figure(find('sync', 'scan_cost').at(-1)?.['us_per_leaf']),
    stages: allFigures(stages.filter(({ kind }) => kind === 'scan_stats').at(-1)),
    lastLoad: allFigures(stages.filter(({ kind }) => kind === 'ckpt_load').at(-1)),
    fetchPct: figure(pages?.['fetch_pct']),
    fetchMsPerPage: figure(pages?.['fetch_ms_per_page']),
    ingestMsPerPage: figure(pages?.['ingest_ms_per_page']),
  };
}

function figure(value: unknown): Figure {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

function figures(records: readonly Record<string, unknown>[], field: string): number[] {
  return records.map((record) => figure(record[field])).filter((value) => value !== undefined);
}

/** What was measured, without the head of the record. */
function allFigures(record: DiagRecord | undefined): Record<string, number> | undefined {
  if (!record) return undefined;
  const { m: _m, seq: _seq, dur: _dur, ...fields } = record;
  return Object.fromEntries(
    Object.entries(fields).filter((field): field is [string, number] => figure(field[1]) !== undefined),
  );
}

function screenTimes(records: readonly DiagRecord[]) {
  const times = new Map<string, number[]>();
  for (const { screen, tap_to_paint, since_tap } of records) {
    const ms = figure(tap_to_paint) ?? figure(since_tap);
    if (ms === undefined || typeof screen !== 'string') continue;
    times.set(screen, [...(times.get(screen) ?? []), ms]);
  }
  return [...times].map(([screen, ms]) => ({ screen, n: ms.length, ...spread(ms), max: percentile(ms, 100) }));
}

function endpointTimes(records: readonly DiagRecord[]) {
  const endpoints = new Map<string, { n: number; errors: number; ms: number[] }>();
  for (const { ev, method, path, dur, outcome, n, errors, p95 } of records) {
    const key = [method, path].map((part) => (typeof part === 'string' ? part : '')).join(' ');
    const known = endpoints.get(key) ?? { n: 0, errors: 0, ms: [] };
    endpoints.set(key, known);
    const single = ev === 'req';
    known.n += single ? 1 : (figure(n) ?? 0);
    known.errors += single ? Number(outcome !== 'ok') : (figure(errors) ?? 0);
    const ms = figure(single ? dur : p95);
    if (ms !== undefined) known.ms.push(ms);
  }
  return [...endpoints].map(([key, { n, errors, ms }]) => ({ key, n, ...spread(ms), errors }));
}

const spread = (ms: readonly number[]) => ({ p50: percentile(ms, 50), p95: percentile(ms, 95) });

function slowest<Row extends { p95: number }>(rows: readonly Row[]): Row[] {
  return [...rows].sort((a, b) => b.p95 - a.p95).slice(0, 8);
}
