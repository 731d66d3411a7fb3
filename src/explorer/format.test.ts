/*
 * Runs the explorer's formatters against a table of label, result and expected text. The results
 * are computed while the table is built, so a formatter that throws stops the whole file and not
 * just its own row. The expected figures use English grouping and decimal marks. Times of day are
 * compared with the wallet's own formatter and not with fixed text, so the time zone does not
 * matter.
 */
import { expect, test } from 'vitest';
import { formatTxTime } from '../wallet/historyRows';
import { formatAge, formatCoins, formatHashrate, formatNumber, formatTime, orMissing, shortenId } from './format';

/**
 * Also fits the unit check: as milliseconds it is far above 10,000,000,000, and divided by 1,000
 * it is 1,767,225,600, which is below and so read as seconds.
 */
const NOW = Date.UTC(2026, 0, 1);
const ago = (seconds: number) => formatAge(NOW - seconds * 1_000, NOW);

// Coins are cut as text: '123999999' splits into 1 and '23999999', of which '23' stays, where
// rounding would give 1.24. Trailing zeros go before the cut, so 500,000,000 loses its whole
// fraction, while '00000001' keeps '00'.
test.for<[string, string, string]>([
  ['a number', formatNumber(1_234_567.89149), '1,234,567.891'],
  ['a number as text', formatNumber('48211034'), '48,211,034'],
  ['a text that is no number', formatNumber('abc'), 'abc'],
  ['a missing number', formatNumber(undefined), '—'],
  ['a text where only a number will do', orMissing('5', String), '—'],
  ['whole coins', formatCoins(500_000_000), '5'],
  ['coins, cut off', formatCoins('123999999'), '1.23'],
  ['a little more than a coin', formatCoins(100_000_001), '1.00'],
  ['more coins than a number holds', formatCoins('1234567890123456789'), '12,345,678,901.23'],
  ['a part of a sompi', formatCoins('12.5'), '—'],
  ['no coins at all', formatCoins(''), '—'],
  ['coins in another notation', formatCoins('0x10'), '—'],
  ['a rate of nothing', formatHashrate(0), '0.00 H/s'],
  ['a rate', formatHashrate(12_345), '12.35 KH/s'],
  ['a higher rate', formatHashrate(123_456), '123 KH/s'],
  ['a rate just below the next unit', formatHashrate(999_700), '1.00 MH/s'],
  ['a rate beyond all units', formatHashrate(2e21), '2000 EH/s'],
  ['a moment', ago(4), 'now'],
  ['the future', ago(-60), 'now'],
  ['seconds', ago(59), '59s ago'],
  ['minutes', ago(61), '1m ago'],
  ['days', ago(180_000), '50h ago'],
  ['an age in seconds', formatAge(String(NOW / 1_000 - 61), NOW), '1m ago'],
  ['an age of nothing', formatAge(undefined, NOW), '—'],
  ['an age of a word', formatAge('soon', NOW), '—'],
  ['a time that is none', formatTime('soon'), '—'],
  ['a short id', shortenId('a'.repeat(27), 13), 'a'.repeat(27)],
  ['a long id', shortenId(`${'a'.repeat(14)}${'b'.repeat(14)}`, 13), `${'a'.repeat(13)}…${'b'.repeat(13)}`],
])('%s', ([, written, expected]) => {
  expect(written).toBe(expected);
});

test('a time is read as a number, as its text, and as a date', () => {
  const texts = [formatTime(NOW), formatTime(String(NOW)), formatTime(new Date(NOW).toISOString())];
  // A set of one entry proves that all three readings agree.
  expect(new Set(texts)).toEqual(new Set([formatTxTime(NOW)]));
});
