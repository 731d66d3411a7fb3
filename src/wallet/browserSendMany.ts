// Pays everybody on a list in one transaction, or as many as fit into it, as only the wallet in this browser can. Each of
// them is an order of its own, also for later attempts: those spend a note of this one, so that the network lets one of them
// through.
import { browserWallet } from '../connection/browserWallet';
import { RefusedError } from '../connection/walletdErrors';
import { addressFromSeed, fvkHex, paymentTraces, verifyAndSignPayees } from '../custody/signer';
import '../i18n/en/additions';
import '../i18n/en/app-send';
import '../i18n/en/modules';
import { formatDateTime } from '../i18n/language';
import { friendlyError } from '../i18n/serverErrors';
import { t } from '../i18n/translate';
import { sompiText, toCoins } from '../ledger/amounts';
import type { Traces } from '../ledger/payment';
import { clock } from '../platform/clock';
import { refreshBackgroundSync } from '../stores/backgroundSync';
import { engineBusy } from '../stores/engineBusy';
import {
  closeOrders,
  closeSent,
  notesOf,
  openAttemptsAt,
  type OpenPayment,
  openPayments,
  shareNote,
} from '../stores/openPayments';
import type { PayOrder } from '../stores/payList';
import { addPendingTx } from '../stores/sentLog';
import { runExclusive } from './noteWork';
import { paymentService } from './paymentService';
import { type FeeLimit, feeLeft, isTooLarge, knownTxids, lacksFunds, type PaymentService } from './pipeline';
import { exact } from './prepared';
import { StillOpenError, SubmitUnknownError, WentOutError } from './sendErrors';
import { checkWallet, type Payer, spendingKey, WALLET_CHANGED_MID_SEND } from './spendingKey';

export interface ManyPayments {
  payer: Payer;
  orders: readonly PayOrder[];
  feeLimit: FeeLimit;
  /** The recipient says that this order never arrived: it is paid again. */
  paysAgain?: string | undefined;
  /** Whole coins in the wallet before. */
  preTv: number;
  /** `rest`: sompi that are still owed. */
  onPaid: (id: string, rest: bigint) => void;
}

export type ManyOutcome =
  /** Those that one transaction could pay. The others are still to come. */
  | { end: 'sent'; feeSompi: bigint }
  /** It takes more notes than one transaction spends. Nothing was sent. */
  | { end: 'tooLarge' }
  /** It takes more than can be spent now. Nothing was sent. */
  | { end: 'short'; message: string }
  | { end: 'stopped'; message: string }
  | { end: 'ask'; id: string; payments: readonly OpenPayment[]; message: string };

export async function browserSendMany(many: ManyPayments): Promise<ManyOutcome> {
  if (engineBusy()) return { end: 'stopped', message: t('noncustodial.waitingPrevious') };
  try {
    return await runExclusive(many.payer.token, () => send(many));
  } catch (error) {
    if (isTooLarge(error)) return { end: 'tooLarge' };
    if (lacksFunds(error)) return { end: 'short', message: friendlyError(error) };
    const isOtherWallet = error instanceof Error && error.message === WALLET_CHANGED_MID_SEND;
    return { end: 'stopped', message: isOtherWallet ? t('send.walletChanged') : friendlyError(error) };
  }
}

async function send(many: ManyPayments): Promise<ManyOutcome> {
  const { payer, feeLimit, paysAgain, preTv, onPaid } = many;
  const maxFee = feeLeft(feeLimit);
  const { token, network } = payer;
  const seed = await spendingKey(payer, '', { needed: 'send.needSeed', wrong: 'send.wrongSeed' });
  const from = await addressFromSeed(seed, network);
  const service = paymentService(token);
  const left = await withoutSent(from, many, service);
  if (left.length === 0) return { end: 'sent', feeSompi: 0n };
  const orders = ruledOutByOneNote(from, left);

  const attempts = orders.flatMap((order) => openAttemptsAt(from, order));
  const payees = orders.map(({ to, amountSompi, memo }) => ({ to, amount_sompi: String(amountSompi), memo }));
  const oneOf = notesOf(attempts);
  const prepared = await browserWallet()!.prepare({ payees, partial: false, ...(oneOf && { oneOf }) }, token);
  const total = orders.reduce((sum, { amountSompi }) => sum + amountSompi, 0n);
  const fee = exact(prepared, 'fee_sompi');
  if (exact(prepared, 'amount_sompi') !== total || exact(prepared, 'remaining_sompi') !== 0n) throw new Error(t('noncustodial.amountChanged'));
  if (fee > maxFee) throw new Error(t('noncustodial.feeAboveLimit', { fee: sompiText(fee), max: sompiText(maxFee) }));

  const wanted = orders.map(({ to, amountSompi, memo }) => ({ to, amount: amountSompi, memo }));
  const signatures = await verifyAndSignPayees(seed, { network, payees: wanted, maxFee }, prepared);
  const traces = await paymentTraces(await fvkHex(seed), prepared);
  checkWallet(payer);
  for (const order of orders) {
    const payments = ruleOutOthers(from, order, traces, order.id === paysAgain);
    if (payments) return { end: 'ask', id: order.id, payments, message: t('openPayment.ask') };
  }

  // Before it leaves: from here on the page may die, and the payment still go out.
  const { txid } = traces;
  const paid = orders.map((order) => {
    const amount = String(order.amountSompi);
    return { order, payment: { txid, amount, fee: String(fee), owed: amount, memo: order.memo } };
  });
  openPayments(from, paid, traces);
  await submit(service, prepared.session, signatures, traces);
  note(txid, total, fee, { token, preTv, pending: true });
  for (const order of orders) {
    onPaid(order.id, 0n);
    closeSent(from, order, txid);
  }
  return { end: 'sent', feeSompi: fee };
}

/** Takes off what earlier attempts have paid, whose end was unknown. */
async function withoutSent(from: string, { payer, orders, preTv, onPaid }: ManyPayments, service: PaymentService): Promise<PayOrder[]> {
  if (!orders.some((order) => openAttemptsAt(from, order).length > 0)) return [...orders];
  const known = await knownTxids(service);
  const found = new Map<string, { amount: bigint; fee: bigint }>();
  const left = orders.map((order) => {
    let owed = order.amountSompi;
    for (const open of openAttemptsAt(from, order)) {
      const sent = open.payments.find(({ txid }) => known.has(txid));
      if (!sent) continue;
      // Another payment to the same address, which was not of this list.
      if (open.id === undefined) {
        closeOrders([open]);
        throw new WentOutError(t('openPayment.wentOut', { amount: sompiText(BigInt(sent.amount)), time: formatDateTime(sent.at) }));
      }
      const amount = BigInt(sent.amount);
      owed = amount < owed ? owed - amount : 0n;
      found.set(sent.txid, { amount: (found.get(sent.txid)?.amount ?? 0n) + amount, fee: BigInt(sent.fee) });
      onPaid(order.id, owed);
      closeOrders([open]);
    }
    return { ...order, amountSompi: owed };
  });
  for (const [txid, { amount, fee }] of found) note(txid, amount, fee, { token: payer.token, preTv, pending: false });
  return left.filter(({ amountSompi }) => amountSompi > 0n);
}

/**
 * Those whose earlier attempts can be ruled out together. Where some cannot, only the others that have any: the rest would
 * take away the notes that are needed next.
 */
function ruledOutByOneNote(from: string, orders: readonly PayOrder[]): readonly PayOrder[] {
  const doubtful = orders.filter((order) => openAttemptsAt(from, order).length > 0);
  let notes: readonly string[] | undefined;
  const together = doubtful.filter((order) => {
    const spent = openAttemptsAt(from, order).map((open) => open.notes);
    const shared = (notes ?? spent[0]!).filter((note) => spent.every((some) => some.includes(note)));
    if (notes && shared.length === 0) return false;
    notes = shared;
    return true;
  });
  return together.length < doubtful.length ? together : orders;
}

/** Nothing leaves the device that could pay an order a second time. Gives what only its recipient can tell. */
function ruleOutOthers(from: string, order: PayOrder, traces: Traces, paysAgain: boolean): OpenPayment[] | undefined {
  const missed = openAttemptsAt(from, order).filter(({ notes }) => !shareNote(notes, traces.notes));
  if (missed.length === 0) return undefined;
  const until = Math.max(...missed.map((open) => open.until));
  if (clock.now() <= until) throw new StillOpenError(t('openPayment.wait', { time: formatDateTime(until) }));
  if (!paysAgain) return missed.flatMap(({ payments }) => payments);
  closeOrders(missed);
  return undefined;
}

async function submit(service: PaymentService, session: string, signatures: object, { txid, expires }: Traces): Promise<void> {
  try {
    await service.submit(session, signatures);
  } catch (cause) {
    if (!(cause instanceof RefusedError)) throw new SubmitUnknownError(t('serverError.browserUnknown'), { cause });
    const known = await knownTxids(service).catch(() => undefined);
    if (!known?.has(txid)) throw new SubmitUnknownError(t('openPayment.refused', { time: formatDateTime(expires) }), { cause });
  }
}

/** The history of this wallet knows whom it paid. */
function note(txid: string, amount: bigint, fee: bigint, { token, ...facts }: { token: string; preTv: number; pending: boolean }): void {
  const [amountTv, feeTv, spentTv] = [toCoins(amount), toCoins(fee), toCoins(amount + fee)];
  addPendingTx({ txid, to: '', amountTv, feeTv, spentTv, ts: clock.now(), payId: txid, ...facts }, token);
  void refreshBackgroundSync();
}
