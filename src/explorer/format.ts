// How the explorer writes its figures: by the device's locale, whatever the app's language. Dates look as in the history.
import '../i18n/en/pages';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { formatTxTime } from '../wallet/historyRows';
import type { Figure } from './explorerRecords';

export const MISSING_VALUE = '—';

export function orMissing(value: unknown, format: (value: number) => string): string {
  return Number.isFinite(value) ? format(value as number) : MISSING_VALUE;
}

/** Its first and last characters, when it is longer than both. */
export function shortenId(id: string, kept = 10): string {
  return id.length > 2 * kept + 1 ? `${id.slice(0, kept)}…${id.slice(-kept)}` : id;
}

export function formatNumber(value: Figure | undefined): string {
  if (value === undefined) return MISSING_VALUE;
  const number = value === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number.toLocaleString(undefined, { maximumFractionDigits: 3 }) : String(value);
}

const SOMPI_DIGITS = 8;

/** Whole sompi as coins, with two decimals at most. More are cut off. */
export function formatCoins(sompi: Figure | undefined): string {
  const digits = Number.isInteger(sompi) ? BigInt(sompi!).toString() : String(sompi);
  if (!/^\d+$/.test(digits)) return MISSING_VALUE;
  const padded = digits.padStart(SOMPI_DIGITS + 1, '0');
  const part = padded.slice(-SOMPI_DIGITS).replace(/0+$/, '').slice(0, 2);
  const coins = Number(`${padded.slice(0, -SOMPI_DIGITS)}.${part}`);
  return coins.toLocaleString(undefined, { minimumFractionDigits: part.length });
}

const HASH_UNITS = ['H/s', 'KH/s', 'MH/s', 'GH/s', 'TH/s', 'PH/s', 'EH/s'];

export function formatHashrate(perSecond: number): string {
  let value = perSecond;
  let unit = 0;
  // What would be rounded to 1000 belongs to the next unit.
  while (Math.abs(value) >= 999.5 && unit < HASH_UNITS.length - 1) {
    value /= 1_000;
    unit += 1;
  }
  return `${value.toFixed(value >= 100 ? 0 : 2)} ${HASH_UNITS[unit]}`;
}

/** Below this, a time is in seconds. */
const FIRST_MS = 10_000_000_000;

export function formatAge(time: Figure | undefined, now = clock.now()): string {
  const stamp = time === undefined || time === '' ? Number.NaN : Number(time);
  if (!Number.isFinite(stamp)) return MISSING_VALUE;
  const seconds = Math.max(0, Math.floor((now - (stamp < FIRST_MS ? stamp * 1_000 : stamp)) / 1_000));
  if (seconds < 5) return t('explorer.now');
  if (seconds < 60) return t('explorer.secondsAgo', { n: seconds });
  if (seconds < 3_600) return t('explorer.minutesAgo', { n: Math.floor(seconds / 60) });
  return t('explorer.hoursAgo', { n: Math.floor(seconds / 3_600) });
}

/** Milliseconds since 1970, or a date as text. */
export function formatTime(time: Figure | undefined): string {
  const date = new Date(/^\d+$/.test(String(time)) ? Number(time) : (time ?? Number.NaN));
  return Number.isNaN(date.getTime()) ? MISSING_VALUE : formatTxTime(date.getTime());
}
