// How a note is read before it is drawn: its direction, its links, its time. Strangers have written it.
import { withoutMarks } from '../stores/paymentText';

export const TEXT_SHOW_MAX = 4_000;
/** Somebody could push all others off the screen with empty lines. */
const MOST_LINES = 100;

/** A piece of a text; with `link`, an address to open. Nothing else in a text means anything. */
export interface TextRun {
  text: string;
  link: boolean;
}

export function textRuns(text: string): readonly TextRun[] {
  return shownText(text)
    .split(/(https?:\/\/\S+)/)
    .filter(Boolean)
    .map((run) => ({ text: run, link: /^https?:\/\//.test(run) }));
}

function shownText(text: string): string {
  const lines = text.slice(0, TEXT_SHOW_MAX).split('\n', MOST_LINES + 1);
  const shown = lines.slice(0, MOST_LINES).join('\n');
  return withoutMarks(shown.length < text.length ? `${shown}…` : text);
}

const EMOJI_ONLY = /^(?:\p{Extended_Pictographic}|[\u{1F3FB}-\u{1F3FF}]|\uFE0F|\u200D|\u20E3|\s)+$/u;

/** Such a note is drawn large. */
export function isEmojiOnly(text: string): boolean {
  const trimmed = text.trim();
  return trimmed.length <= 12 && EMOJI_ONLY.test(trimmed) && /\p{Extended_Pictographic}/u.test(trimmed);
}

const RTL = '\\u0590-\\u07BF\\u08A0-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFF';
const LTR = 'A-Za-z\\u00C0-\\u02FF\\u0370-\\u058F\\u0900-\\u1FFF\\u2C00-\\u2DFF\\u2E80-\\uA4CF\\uAC00-\\uD7AF';
const FIRST_LETTER = new RegExp(`[${RTL}${LTR}]`);
const RTL_LETTER = new RegExp(`[${RTL}]`);

/** That of its first letter. */
export function textDirection(text: string): 'rtl' | 'ltr' {
  return RTL_LETTER.test(FIRST_LETTER.exec(text)?.[0] ?? '') ? 'rtl' : 'ltr';
}

// In the way of the device, not of the app's language. Making a formatter takes longer than using it.
const time = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });
const dayOfYear = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'long' });
const dayOfPast = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'long', year: 'numeric' });
const shortDate = new Intl.DateTimeFormat();

export const formatChatTime = (seconds: number) => format(time, seconds);
export const formatChatDate = (seconds: number) => format(shortDate, seconds);

/** "" for what is no date. */
function format(formatter: Intl.DateTimeFormat, seconds: number): string {
  const date = new Date(seconds * 1_000);
  return Number.isNaN(date.getTime()) ? '' : formatter.format(date);
}

export const isSameDay = (one: number, other: number) => dayOf(one) === dayOf(other);
const dayOf = (seconds: number) => new Date(seconds * 1_000).toDateString();

export function dayLabel(seconds: number, today: string, yesterday: string, now = new Date()): string {
  const before = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const day = dayOf(seconds);
  if (day === now.toDateString()) return today;
  if (day === before.toDateString()) return yesterday;
  return format(new Date(seconds * 1_000).getFullYear() === now.getFullYear() ? dayOfYear : dayOfPast, seconds);
}
