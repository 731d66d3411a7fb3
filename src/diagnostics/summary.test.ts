import { expect, test } from 'vitest';
import type { DiagRecord } from '../platform/eventLog';
import { fieldsText, formatDuration, type LogFilter, shownRecords } from './logLines';
import { summarizeDiagEvents } from './summary';

const record = (cat: string, ev: string, fields: object = {}): DiagRecord => ({
  t: '2026-01-01T10:00:00.123Z',
  m: 1,
  src: 'js',
  sid: 'a',
  seq: 1,
  lvl: 'info',
  cat,
  ev,
  ...fields,
});

test('a summary tells how syncing and paying went, and what was slow', () => {
  const summary = summarizeDiagEvents([
    ...[1, 2, 3, 4, 5, 6].map((place) => record('err', 'uncaught', { lvl: 'error', msg: `error ${place}` })),
    record('sync', 'state', { state: 'syncing' }),
    record('sync', 'progress', { bps: 100, behind: 9_000, lag: 8_736 }),
    record('sync', 'progress', { bps: 51, behind: 10 }),
    record('sync', 'scan_cost', { us_per_action: 200, us_per_leaf: 90 }),
    record('sync', 'stage_stats', { kind: 'scan_stats', v: 3, tok: 'abc', decrypt_us_per_action: 180, dur: 7 }),
    record('sync', 'stage_stats', { kind: 'ckpt_load', ms: 38 }),
    record('sync', 'synced', { since_boot_ms: 4_000 }),
    ...[300, 100, 200].map((ms) => record('nav', 'screen', { screen: 'explore', tap_to_paint: ms })),
    record('nav', 'screen', { screen: 'node', since_tap: 450 }),
    record('net', 'req', { method: 'GET', path: '/api/status', dur: 80, outcome: 'timeout' }),
    record('net', 'summary', { method: 'GET', path: '/api/status', n: 60, errors: 2, p95: 900 }),
    record('net', 'ipc', { cmd: 'unlock', dur: 9_000 }),
    record('send', 'prepare', { dur: 2_000 }),
    record('send', 'done', { dur: 3_000 }),
    record('perf', 'longtask', { dur: 210 }),
    record('perf', 'loop_lag', { lag_ms: 1_500, lvl: 'warn' }),
  ]);
  expect(JSON.parse(JSON.stringify(summary))).toEqual({
    events: 24,
    since: '2026-01-01T10:00:00.123Z',
    errors: 6,
    warnings: 1,
    lastErrors: [6, 5, 4, 3, 2].map((place) => ({ t: expect.any(String), cat: 'err', ev: 'uncaught', msg: `error ${place}` })),
    sync: {
      state: 'syncing',
      bps: 51,
      avgBps: 75.5,
      behind: 10,
      timeToSyncedMs: 4_000,
      usPerAction: 180,
      usPerLeaf: 90,
      stages: { v: 3, decrypt_us_per_action: 180 },
      lastLoad: { ms: 38 },
    },
    screens: [
      { screen: 'node', n: 1, p50: 450, p95: 450, max: 450 },
      { screen: 'explore', n: 3, p50: 200, p95: 300, max: 300 },
    ],
    endpoints: [{ key: 'GET /api/status', n: 61, p50: 900, p95: 900, errors: 3 }],
    sends: { n: 1, lastTotalMs: 3_000, lastProveMs: 2_000 },
    longTasks: 1,
    worstLagMs: 1_500,
  });
});

const ring = [
  record('app', 'boot', { start_kind: 'Cold' }),
  record('net', 'req', { lvl: 'warn', path: '/api/status' }),
  record('err', 'uncaught', { lvl: 'error', msg: 'no route' }),
  ...Array.from({ length: 299 }, () => record('ui', 'tap')),
];
test.for<[Partial<LogFilter>, count: number, newest: string]>([
  [{}, 300, 'tap'],
  [{ category: 'net' }, 1, 'req'],
  [{ level: 'warn' }, 2, 'uncaught'],
  [{ level: 'error' }, 1, 'uncaught'],
  [{ search: ' APP.boot {"start_kind":"cold' }, 1, 'boot'],
])('the live log with %o shows %d lines', ([filter, count, newest]) => {
  const shown = shownRecords(ring, { level: 'all', search: '', ...filter });
  expect([shown.length, shown[0]?.ev]).toEqual([count, newest]);
});

test('the fields of a line stand without its head, and are cut', () => {
  expect(fieldsText(record('app', 'boot', { dur: 5, aid: 'a1', stack: 'at x' }))).toBe('');
  expect(fieldsText(record('app', 'boot', { msg: 'x'.repeat(500) }))).toMatch(/^\{"msg":"x{392}…$/);
});

test.for([
  [undefined, '—'],
  [999.4, '999 ms'],
  [1_049, '1.0 s'],
  [119_600, '2 min 0 s'],
] as const)('%s ms are shown as %s', ([ms, text]) => {
  expect(formatDuration(ms)).toBe(text);
});
