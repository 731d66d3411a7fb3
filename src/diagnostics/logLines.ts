// Which records the live log shows, and how a record reads.
import type { DiagRecord } from '../platform/eventLog';

export interface LogFilter {
  /** Undefined for all. */
  category?: string | undefined;
  level: 'all' | 'warn' | 'error';
  search: string;
}

const MOST_LINES = 300;

/** The newest first. */
export function shownRecords(ring: readonly DiagRecord[], { category, level, search }: LogFilter): DiagRecord[] {
  const wanted = search.trim().toLowerCase();
  const levels = { all: undefined, warn: ['warn', 'error'], error: ['error'] }[level];
  const shown: DiagRecord[] = [];
  for (let place = ring.length - 1; place >= 0 && shown.length < MOST_LINES; place -= 1) {
    const record = ring[place]!;
    if (category && record.cat !== category) continue;
    if (levels && !levels.includes(record.lvl)) continue;
    if (wanted && !`${record.cat}.${record.ev} ${fieldsText(record)}`.toLowerCase().includes(wanted)) continue;
    shown.push(record);
  }
  return shown;
}

export function categoriesOf(ring: readonly DiagRecord[]): string[] {
  return [...new Set(ring.map(({ cat }) => cat))].sort();
}

const NOT_SHOWN = new Set(['t', 'm', 'src', 'sid', 'seq', 'lvl', 'cat', 'ev', 'dur', 'aid', 'stack']);

export function fieldsText(record: DiagRecord): string {
  const fields = Object.entries(record).filter(([key, value]) => !NOT_SHOWN.has(key) && value !== undefined);
  if (fields.length === 0) return '';
  const text = JSON.stringify(Object.fromEntries(fields));
  return text.length > 400 ? `${text.slice(0, 400)}…` : text;
}

/** With milliseconds, in UTC like the exported log. */
export function timeOfDay({ t }: { t: string }): string {
  return t.slice(11, 23);
}

export function formatDuration(ms: number | undefined): string {
  if (ms === undefined) return '—';
  if (ms < 1_000) return `${Math.round(ms)} ms`;
  if (ms < 60_000) return `${(ms / 1_000).toFixed(1)} s`;
  const secs = Math.round(ms / 1_000);
  return `${Math.floor(secs / 60)} min ${secs % 60} s`;
}
