// Funds received, as this device noticed them, and the last balance that was final. Amounts are whole coins.
import { walletKey } from '../connection/walletTokens';
import { clock } from '../platform/clock';
import { removeStored } from '../platform/storage';
import { fieldsOf, listOf, storedValue } from '../platform/storedValue';

export interface LocalReceipt {
  amountTv: number;
  /** Milliseconds. */
  ts: number;
  /** Noticed at the first look after the wallet was opened. */
  whileAway: boolean;
}

type Receipts = readonly LocalReceipt[];

export const LOCAL_RECEIPTS_MAX = 200;

const RECEIPTS = 'local_receipts_';
const FINAL_BALANCE = 'last_final_balance_';

const receipts = storedValue<Receipts>({
  key: () => walletKey(RECEIPTS),
  read: (stored) => listOf(stored).flatMap(readReceipt),
});

const finalBalance = storedValue<number | undefined>({
  key: () => walletKey(FINAL_BALANCE),
  read: (stored) => (isNumber(stored) ? stored : undefined),
});

function readReceipt(stored: unknown): LocalReceipt[] {
  const { amountTv, ts, whileAway } = fieldsOf(stored);
  return isNumber(amountTv) && isNumber(ts) ? [{ amountTv, ts, whileAway: whileAway === true }] : [];
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** Newest first, those of the active wallet. */
export const loadLocalReceipts = receipts.get;

export function addLocalReceipt(amountTv: number, whileAway: boolean, now = clock.now()): Receipts {
  if (amountTv > 0) receipts.set([{ amountTv, ts: now, whileAway }, ...loadLocalReceipts()].slice(0, LOCAL_RECEIPTS_MAX));
  return loadLocalReceipts();
}

export const loadLastFinalBalance = finalBalance.get;

export function saveLastFinalBalance(balanceTv: number): void {
  if (isNumber(balanceTv)) finalBalance.set(balanceTv);
}

export function forgetLocalReceipts(token: string): void {
  for (const prefix of [RECEIPTS, FINAL_BALANCE]) removeStored(walletKey(prefix, token));
}
