// The history joins what the wallet service lists with what this device has sent and nobody lists yet.
import type { HistoryPage, HistoryRow } from '../connection/serviceRecords';
import '../i18n/en/app-send';
import { formatDateTime } from '../i18n/language';
import { t } from '../i18n/translate';
import { toSompi } from '../ledger/amounts';
import { clock } from '../platform/clock';
import type { LocalTx } from '../stores/sentLog';

export const HISTORY_LIMIT = 50;
/** Once the user wants to see them all. */
export const HISTORY_LIMIT_ALL = 5_000;

/** The last page shown of each wallet, by its token: the list begins with it. */
export const historyCache = new Map<string, HistoryPage>();

const HOUR_MS = 3_600_000;
const MOST_AHEAD_MS = 2 * HOUR_MS;
const CONFIRMATION_MS = 1_150;
const MOST_PROJECTED = 45;
const TRIES_UNTIL_NOT_SEEN = 120;

/** Clocks differ a little. */
export function isPlausibleTimestamp(ms: number, now = clock.now()): boolean {
  return Number.isFinite(ms) && ms > 0 && ms <= now + MOST_AHEAD_MS;
}

/** The newest first; those without a plausible time after them, by their block. */
export function sortHistoryRows<Row extends { ts: number; daaScore?: number }>(rows: readonly Row[]): Row[] {
  const now = clock.now();
  const timed = rows.filter(({ ts }) => isPlausibleTimestamp(ts, now)).sort((one, other) => other.ts - one.ts);
  const others = rows.filter(({ ts }) => !isPlausibleTimestamp(ts, now));
  return [...timed, ...others.sort((one, other) => (other.daaScore ?? 0) - (one.daaScore ?? 0))];
}

/** A merge of the wallet's own notes: it cost a fee and paid nobody. */
export function isConsolidationRow({ kind, recipient, amountSompi }: HistoryRow): boolean {
  return kind === 'sent' && !recipient && Number(amountSompi || 0) === 0;
}

interface Confirmations {
  serverConfs?: number | undefined;
  /** When the service said so. */
  serverAt?: number | undefined;
  lastShown?: number | undefined;
  now?: number;
}

/** Counts on between two answers of the service, and never back. */
export function projectConfirmations({ serverConfs, serverAt, lastShown, now = clock.now() }: Confirmations): number | undefined {
  const shown = Number.isFinite(lastShown) ? lastShown : undefined;
  if (serverConfs === undefined || !Number.isFinite(serverConfs)) return shown;
  const at = Number.isFinite(serverAt) ? serverAt! : now;
  const extra = Math.min(MOST_PROJECTED, Math.floor(Math.max(0, now - at) / CONFIRMATION_MS));
  return Math.max(serverConfs > 0 ? serverConfs + extra : serverConfs, shown ?? 0);
}

/** The row of an own payment that the service does not list yet. */
export function localTxToHistoryRow(tx: LocalTx): HistoryRow & { local: true } {
  return {
    local: true,
    kind: 'sent',
    txid: tx.txid,
    daaScore: 0,
    timestamp: tx.ts,
    amountVesh: tx.amountTv,
    amountSompi: Number(toSompi(tx.amountTv)),
    feeSompi: Number(toSompi(tx.feeTv)),
    recipient: tx.to,
    ...(tx.confs !== undefined && { confs: tx.confs }),
  };
}

/** What the badge of an own payment says. */
export function localTxConfLabel({ ts, confs, confAt, confTries = 0 }: LocalTx): string {
  const now = clock.now();
  const count = (confAt === undefined ? confs : projectConfirmations({ serverConfs: confs, serverAt: confAt, now })) ?? 0;
  if (count >= 1) return now - ts > HOUR_MS ? t('appShell.confConfirmed') : t('appShell.confs', { count });
  return t(confs === undefined && confTries >= TRIES_UNTIL_NOT_SEEN ? 'appShell.confNotSeen' : 'appShell.confSending');
}

/** Own payments that the service's history does not show yet. */
export function visibleDeviceRows(txs: readonly LocalTx[], rows: readonly HistoryRow[]): LocalTx[] {
  const listed = new Set(rows.filter(({ kind }) => kind === 'sent').map(({ txid }) => txid));
  return txs.filter(({ txid }) => !listed.has(txid));
}

/** The year only when it is another one. */
export function formatTxTime(ms: number): string {
  const isThisYear = new Date(ms).getFullYear() === new Date(clock.now()).getFullYear();
  return formatDateTime(ms, {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    ...(!isThisYear && { year: 'numeric' }),
  });
}
