import { expect, test } from 'vitest';
import type { ServiceLogLine } from '../../platform/desktopHostMessages';
import { formatLogText, logLevelOf, mergeLogLines, shownLines } from './serviceLogLines';

const line = (at_unix_ms: number, text = `line ${at_unix_ms}`, stream = 'stdout'): ServiceLogLine => ({
  service: 'vesh-node',
  stream,
  line: text,
  at_unix_ms,
});

test('lines from snapshots and events stand once, by time, and only the newest stay', () => {
  const known = [line(1), line(3, 'a'), line(3, 'b')];
  const merged = mergeLogLines(known, [line(2), line(3, 'b'), line(3, 'c'), line(1)]);
  expect(merged.map(({ at_unix_ms, line }) => `${at_unix_ms} ${line}`)).toEqual(['1 line 1', '2 line 2', '3 a', '3 b', '3 c']);
  expect(merged[0]).toBe(known[0]);

  const full = Array.from({ length: 2_000 }, (_, place) => line(place));
  const [first, ...rest] = mergeLogLines(full, [line(5_000)]);
  expect([first!.at_unix_ms, rest.length, rest.at(-1)!.at_unix_ms]).toEqual([1, 1_999, 5_000]);
});

test.for([
  ['stdout', 'Peer timeout after 30s', 'warn'],
  ['stdout', 'failed to bind', 'error'],
  ['stderr', 'listening', 'warn'],
  ['stderr', 'Rejected a block', 'error'],
  ['stdout', '0 errors', 'error'],
  ['stdout', 'listening', 'info'],
] as const)('%s "%s" is %s', ([stream, text, level]) => {
  expect(logLevelOf(line(1, text, stream))).toBe(level);
});

test('the filter looks for words, for trouble, and for services', () => {
  const lines = [line(1, 'Synced'), line(2, 'Block rejected'), line(3, 'stale block')];
  const found = (search: string, issuesOnly = false, service?: string) =>
    shownLines(lines, { search, issuesOnly, service }).map(({ at_unix_ms }) => at_unix_ms);
  expect([found(''), found(' BLOCK '), found('', true), found('vesh'), found('', false, 'stratum-bridge')]).toEqual([
    [1, 2, 3],
    [2, 3],
    [2, 3],
    [1, 2, 3],
    [],
  ]);
});

test('a saved line says when, which service and which stream', () => {
  const at = Date.UTC(2026, 11, 19, 14, 41, 22, 123);
  expect(formatLogText([line(at, 'one'), line(at, 'two', 'stderr')])).toBe(
    '2026-12-19T14:41:22.123Z [vesh-node] [stdout] one\n2026-12-19T14:41:22.123Z [vesh-node] [stderr] two',
  );
});
