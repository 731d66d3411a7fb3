// Pays everybody on a wallet's list: one after the other, or all at once where this browser reads the chain itself. It needs no screen to stay: whoever looks finds how it goes in
// `paymentUnderWay.ts`, and how it ended here.
import { useSyncExternalStore } from 'react';
import { browserWallet } from '../connection/browserWallet';
import { walletdApi } from '../connection/endpoints';
import '../i18n/en/additions-services';
import '../i18n/en/modules';
import { friendlyError } from '../i18n/serverErrors';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import type { BatchLine } from '../stores/batchLines';
import { engineBusy } from '../stores/engineBusy';
import { closeOrders, openLine, type OpenPayment } from '../stores/openPayments';
import { giveBackOrders, orderPayments, type PayList, payListOf, takePaid, withPayList } from '../stores/payList';
import { browserSendMany } from './browserSendMany';
import { payList } from './payments';
import { paymentOf } from './paymentUnderWay';
import type { FeeLimit } from './pipeline';
import type { Payer } from './spendingKey';
import { maturingCoins } from './statusAmounts';

/** What the user has read and confirmed. */
export interface ListReview {
  payer: Payer;
  /** As it was shown. */
  list: PayList;
  /** What its text says. */
  lines: readonly BatchLine[];
  /** For each transaction; left out, the service chooses. */
  feeSompi: number | undefined;
  /** For each transaction, and for the whole list. */
  feeLimit: FeeLimit;
  /** The recipient says that this order never arrived: it is paid again. */
  paysAgain?: string | undefined;
  /** Whole coins in the wallet before. */
  preTv: number;
  /** The service is ready to pay. */
  warm: boolean;
}

export type PayRun =
  /** `stop`: while it waits for change. */
  | { running: true; stop?: () => void }
  /** `stopped`: why not everybody was paid. `ask`: only its recipient knows whether this order was. */
  | { running?: false; paid: number; total: number; transactions: number; stopped?: string; ask?: { id: string; payments: readonly OpenPayment[] } };

/** Of each wallet, by its token. It stays until somebody has read how it ended. */
const runs = new Map<string, PayRun>();
const listeners = new Set<() => void>();

function show(token: string, run: PayRun | undefined): void {
  if (run) runs.set(token, run);
  else runs.delete(token);
  for (const tell of listeners) tell();
}

function watch(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const payRunOf = (token: string) => runs.get(token);
export const usePayRun = (token: string) => useSyncExternalStore(watch, () => payRunOf(token));
export const forgetPayRun = (token: string) => runs.get(token)?.running || show(token, undefined);

type PayFacts = Omit<ListReview, 'payer' | 'list' | 'lines'>;

export async function payEverybody(review: ListReview): Promise<void> {
  const { token } = review.payer;
  if (runs.get(token)?.running) return;
  show(token, { running: true });
  const end = await withPayList(token, () => payReviewed(review)).catch((error: unknown) => stoppedAtOnce(review, friendlyError(error)));
  show(token, end);
}

async function payReviewed(review: ListReview): Promise<PayRun> {
  const { payer, list, lines, ...facts } = review;
  if (!orderPayments(payer.token, list, lines)) return stoppedAtOnce(review, t('batchSend.changedElsewhere'));
  if (payListOf(payer.token).text !== '') return stoppedAtOnce(review, t('serverError.browserStorage')); // it is full
  return payOrders(payer, facts);
}

const stoppedAtOnce = ({ list, lines }: ListReview, stopped: string): PayRun => ({
  paid: 0,
  total: list.orders.length + lines.length,
  transactions: 0,
  stopped,
});

async function payOrders(payer: Payer, facts: PayFacts): Promise<PayRun> {
  const { token } = payer;
  const total = payListOf(token).orders.length;
  const { transactions, ...end } = await (browserWallet()?.isOn() ? payTogether(payer, facts) : payOneByOne(payer, facts));
  const paid = total - payListOf(token).orders.length;
  giveBack(token);
  return { paid, total, transactions, ...end };
}

type RunEnd = Omit<Exclude<PayRun, { running: true }>, 'paid' | 'total'>;

async function payOneByOne(payer: Payer, { feeSompi, feeLimit, paysAgain, preTv, warm }: PayFacts): Promise<RunEnd> {
  const { token } = payer;
  const tried = new Set<string>();
  let transactions = 0;
  let last = '';
  const outcome = await payList({
    payer,
    preTv,
    warm,
    length: payListOf(token).orders.length,
    next() {
      const order = payListOf(token).orders.find(({ id }) => !tried.has(id));
      if (!order) return undefined;
      tried.add(order.id);
      last = order.id;
      return { ...order, feeSompi, feeLimit, paysAgain: order.id === paysAgain };
    },
    onPart({ id }, owed) {
      transactions += 1;
      takePaid(token, id!, owed);
    },
    moreCoins: () => moreCoins(token),
  });
  if (outcome.end === 'sent') return { transactions };
  const ask = outcome.end === 'ask' && { ask: { id: last, payments: outcome.payments } };
  return { transactions, stopped: outcome.message, ...ask };
}

const LOOK_AGAIN_MS = 2_000;

/** Waits until some of what comes back to the wallet can be spent. False when nothing does, or when the user stops it. */
async function moreCoins(token: string): Promise<boolean> {
  const stopped = new AbortController();
  // While nobody answers, much may still come.
  const askMaturing = () => walletdApi.status(token).then(maturingCoins, () => Infinity);
  let maturing = await askMaturing();
  if (maturing === 0) return false;
  show(token, { running: true, stop: () => stopped.abort() });
  for (let hasMore = false; !hasMore || paysSomebodyElse(token); ) {
    await clock.sleep(LOOK_AGAIN_MS, stopped.signal);
    if (stopped.signal.aborted) return false;
    const now = await askMaturing();
    hasMore ||= now < maturing;
    maturing = now;
  }
  show(token, { running: true });
  return true;
}

/** With the form: it goes on, and its end is read, before the list takes its place. */
function paysSomebodyElse(token: string): boolean {
  const payment = paymentOf(token);
  return engineBusy() || (payment !== undefined && !payment.place);
}

async function payTogether(payer: Payer, { feeLimit, paysAgain, preTv }: PayFacts): Promise<RunEnd> {
  const { token } = payer;
  const { orders } = payListOf(token);
  const outcome = await browserSendMany({
    payer,
    orders,
    maxFee: feeLimit.each,
    paysAgain,
    preTv,
    onPaid: (id, rest) => takePaid(token, id, rest),
  });
  if (outcome.end === 'sent') return { transactions: 1 };
  const ask = outcome.end === 'ask' && { ask: { id: outcome.id, payments: outcome.payments } };
  return { transactions: 0, stopped: outcome.message, ...ask };
}

/** After a page that died in the middle of a run. While another tab pays, this waits for its end. */
export function tidyPayList(token: string): Promise<void> {
  return withPayList(token, async () => giveBack(token));
}

/** Whatever has not left the device can be changed again. */
const giveBack = (token: string) => giveBackOrders(token, ({ id }) => openLine(id) !== undefined);

/** It did arrive, says its recipient. */
export async function dropOrder(token: string, id: string): Promise<void> {
  await withPayList(token, async () => {
    const open = openLine(id);
    if (open) closeOrders([open]);
    takePaid(token, id, 0n);
  });
  forgetPayRun(token);
}
