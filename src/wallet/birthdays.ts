// A wallet is scanned from its birthday, a DAA score. People know a date instead.
import { estimateDaaScore, plausibleTip } from '../custody/birthdays';
import { clock } from '../platform/clock';

const DAY_S = 86_400;
/** Rather scan too much than miss a coin. */
const MARGIN_S = 2 * DAY_S;

/** When a day began where the user is; NaN for what is no year-month-day. */
export function startOfDay(date: string): number {
  const [, year, month, day] = /^(\d{4,})-(\d{2})-(\d{2})$/.exec(date) ?? [];
  return new Date(Number(year), Number(month) - 1, Number(day)).getTime();
}

/** The day that it is where the user is: year-month-day. */
export function today(): string {
  const now = new Date(clock.now());
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0')).join('-');
}

/** `date`: year-month-day. 0, the whole chain, when it says nothing. */
export function birthdayFromDate(date: string, currentDaa: number, now = clock.now()): number {
  const elapsed = Math.floor((now - startOfDay(date)) / 1_000);
  if (!(elapsed > 0)) return 0;
  const base = currentDaa > 0 ? plausibleTip(currentDaa, now) : estimateDaaScore(now) - DAY_S;
  return Math.max(0, Math.floor(base - elapsed - MARGIN_S));
}

/** The limit, when a typed start height lies above it. */
export function clampSuggestion(typed: string, limit: number | undefined): number | undefined {
  const height = typed.trim() ? Number(typed) : Number.NaN;
  return limit !== undefined && limit > 0 && Number.isFinite(height) && height > limit ? limit : undefined;
}
