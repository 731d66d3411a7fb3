// What this device has sent. A payment shows in the history at once, counts as outgoing until it has settled, and its
// change coming back is not taken for received funds.
import { useSyncExternalStore } from 'react';
import { walletKey } from '../connection/walletTokens';
import { ageMs, clock } from '../platform/clock';
import { fieldsOf, listOf, storedValue } from '../platform/storedValue';

/** One transaction of a payment. Amounts are whole coins, times are milliseconds. */
export interface LocalTx {
  txid: string;
  /** The recipient as typed. */
  to: string;
  amountTv: number;
  feeTv: number;
  /** The same for every part of a payment. */
  ts: number;
  /** When this one went out. */
  at?: number;
  /** Balance just before the payment; 0 when it was not known. */
  preTv: number;
  /** Amount and fee. */
  spentTv: number;
  /** Shared by every part of a payment. */
  payId: string;
  pending: boolean;
  /** Confirmations when last reported, and when that was. */
  confs?: number;
  confAt?: number;
  /** Look-ups without an answer since then. */
  confTries?: number;
}

type Txs = readonly LocalTx[];

export const LOCAL_TXS_MAX = 200;
export const RECENT_TX_WINDOW_MS = 20 * 60_000;
export const PENDING_QUIET_MS = 75 * 60_000;
export const SETTLE_AGE_MS = 20 * 60_000;
export const SETTLE_AGE_CONFIRMED_MS = 2 * 3_600_000;
/** In whole coins. */
export const SETTLE_EPSILON = 0.000_001;

export const sentLogKey = (walletToken?: string) => walletKey('local_txs_', walletToken);

/** Of one wallet, or of whichever is active. */
export const logOf = (walletToken?: string) =>
  storedValue<Txs>({ key: () => sentLogKey(walletToken), read: (stored) => listOf(stored).flatMap(readTx) });
const log = logOf();

function readTx(stored: unknown): LocalTx[] {
  const { txid, to, amountTv, feeTv, ts, at, preTv, spentTv, payId, pending, confs, confAt, confTries } = fieldsOf(stored);
  if (typeof txid !== 'string' || !txid || !isNumber(amountTv) || !isNumber(ts)) return [];
  return [
    {
      txid,
      to: typeof to === 'string' ? to : '',
      amountTv,
      feeTv: isNumber(feeTv) ? feeTv : 0,
      ts,
      preTv: isNumber(preTv) ? preTv : 0,
      spentTv: isNumber(spentTv) ? spentTv : 0,
      payId: typeof payId === 'string' && payId ? payId : txid,
      pending: pending === true,
      ...(isNumber(at) && { at }),
      ...(isNumber(confs) && { confs }),
      ...(isNumber(confAt) && { confAt }),
      ...(isNumber(confTries) && { confTries }),
    },
  ];
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** Newest first, those of the active wallet. */
export const loadLocalTxs = log.get;

export function useLocalTxs(): Txs {
  return useSyncExternalStore(log.subscribe, loadLocalTxs);
}

export function updateLocalTxs(change: (txs: Txs) => Txs, ofWallet = log): Txs {
  const txs = change(ofWallet.get()).slice(0, LOCAL_TXS_MAX);
  ofWallet.set(txs);
  return txs;
}

export function recordTxConfirmations(txid: string, confs: number): Txs {
  return changeTx(txid, () => ({ confs, confAt: clock.now(), confTries: 0 }));
}

export function countConfirmationTry(txid: string): Txs {
  return changeTx(txid, ({ confTries = 0 }) => ({ confTries: confTries + 1 }));
}

function changeTx(txid: string, changes: (tx: LocalTx) => Partial<LocalTx>): Txs {
  return updateLocalTxs((txs) => txs.map((tx) => (tx.txid === txid ? { ...tx, ...changes(tx) } : tx)));
}

export function markLocalTxsSettled(txids: ReadonlySet<string>): Txs {
  return updateLocalTxs((txs) => txs.map((tx) => (txids.has(tx.txid) ? { ...tx, pending: false } : tx)));
}

/**
 * To be called with every status: payments settle once the balance has fallen by what they spent, or by their age. It does
 * not fall when they came back to this wallet, or as much came in: `noneOutgoing`, the service has settled all it knew of.
 */
export function settleLocalTxs(balanceTv: number, synced: boolean, noneOutgoing = false): Txs {
  const txs = loadLocalTxs();
  const settled = new Set<string>();
  for (const parts of pendingPayments(txs)) {
    const before = Math.max(...parts.map(({ preTv }) => preTv));
    const dropTv = before > 0 && synced ? before - balanceTv : 0;
    let spentTv = 0;
    for (const part of parts) {
      spentTv += part.spentTv;
      const hasFallen = dropTv > 0 && dropTv >= spentTv - SETTLE_EPSILON;
      const isKnown = synced && noneOutgoing && (part.confs ?? 0) >= 1;
      if (hasFallen || isKnown || isOld(part)) settled.add(part.txid);
    }
  }
  return settled.size > 0 ? markLocalTxsSettled(settled) : txs;
}

/** The parts of each payment under way, in the order they were sent. */
function pendingPayments(txs: Txs): Iterable<LocalTx[]> {
  const payments = new Map<string, LocalTx[]>();
  for (const tx of [...txs].reverse().sort((a, b) => a.ts - b.ts)) {
    if (tx.pending) payments.set(tx.payId, [...(payments.get(tx.payId) ?? []), tx]);
  }
  return payments.values();
}

const isOld = ({ ts, confs }: LocalTx) => ageMs(ts) > (confs === undefined ? SETTLE_AGE_MS : SETTLE_AGE_CONFIRMED_MS);

export function pendingSpentTotal(txs: Txs): number {
  return txs.reduce((total, { pending, spentTv }) => (pending ? total + spentTv : total), 0);
}

export function isRecentLocalTx({ pending, ts }: LocalTx, now: number, windowMs: number): boolean {
  return pending || (Number.isFinite(ts) && ts > 0 && now - ts <= windowMs);
}

export function hasRecentLocalTx(txs: Txs, now = clock.now(), windowMs = RECENT_TX_WINDOW_MS): boolean {
  return txs.some((tx) => isRecentLocalTx(tx, now, windowMs));
}

/** What came in, by the balance alone. While own payments are recent, it says nothing: their change comes back, too. */
export function receivedAmount(previousTv: number | undefined, currentTv: number): number | undefined {
  const riseTv = currentTv - (previousTv ?? currentTv);
  return riseTv > 0.000_000_01 ? riseTv : undefined;
}

/** Until when a rise of the balance may be our own change, in milliseconds; 0 when nothing was sent lately. */
export function quietUntil(txs: Txs, now = clock.now(), windowMs = RECENT_TX_WINDOW_MS): number {
  const ends = txs
    .filter((tx) => isRecentLocalTx(tx, now, windowMs))
    .map(({ pending, ts }) => (pending ? Math.max(ts + PENDING_QUIET_MS, now + windowMs) : ts + windowMs));
  return Math.max(0, ...ends);
}
