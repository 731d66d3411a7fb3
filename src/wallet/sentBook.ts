// Writes down what was sent, and finds there what another tab has sent meanwhile.
import '../i18n/en/additions';
import { formatDateTime } from '../i18n/language';
import { t } from '../i18n/translate';
import { sompiText, toCoins, toSompi } from '../ledger/amounts';
import { clock } from '../platform/clock';
import { randomHex } from '../platform/random';
import { addPendingTx } from '../stores/addPendingTx';
import { refreshBackgroundSync } from '../stores/backgroundSync';
import { type LocalTx, logOf } from '../stores/sentLog';
import { goesOnInParts, payeeOf, type WantedPayment } from '../stores/unknownSubmits';
import type { Review } from './paymentUnderWay';
import { PartialSendError, type SentPart, WentOutError } from './sendErrors';

/** By their `payId`: payments that were written down on this page, or that the user was told of. */
const known = new Set<string>();

/** Writes transactions into the sent log, all as one payment. `token`: of the wallet that paid. */
export function bookOf(token: string, preTv: number): (order: Pick<WantedPayment, 'to'>, part: SentPart) => void {
  const ts = clock.now();
  const payId = `pay_${ts.toString(36)}_${randomHex(3)}`;
  known.add(payId);
  return ({ to }, { txid, amount_sompi, fee_sompi, earlier }) => {
    const [amountTv, feeTv, spentTv] = [amount_sompi, fee_sompi, amount_sompi + fee_sompi].map(toCoins) as [number, number, number];
    addPendingTx({ txid, to, amountTv, feeTv, spentTv, ts, at: clock.now(), preTv, payId, pending: !earlier }, token);
    void refreshBackgroundSync();
  };
}

/**
 * The draft is there for all tabs: while its form stood in this one, another may have paid it, or a part of it. Whoever is
 * told of that, and pays again, means another payment.
 */
export function checkOtherTabs({ order, payer, at }: Review): void {
  const { to, id, amountSompi } = order;
  if (id !== undefined) return; // a list may hold two equal ones
  const isNews = (tx: LocalTx) => payeeOf(tx.to) === payeeOf(to) && (tx.at ?? tx.ts) >= at && !known.has(tx.payId);
  const sent = logOf(payer.token).get().filter(isNews);
  const [last] = sent;
  if (!last) return;
  const amounts = new Map<string, bigint>(); // one may have gone out in parts
  for (const { payId, amountTv } of sent) amounts.set(payId, (amounts.get(payId) ?? 0n) + toSompi(amountTv));
  for (const payId of amounts.keys()) known.add(payId);
  const news = wentOut(to, [...amounts.values()], last.at ?? last.ts);
  const rest = [...amounts.values()].reduce((owed, sompi) => owed - sompi, amountSompi);
  if (!goesOnInParts({ ...order, amountSompi: rest })) throw news;
  const sompi = (coins: number) => Number(toSompi(coins));
  const parts = sent.map(({ txid, amountTv, feeTv }) => ({ txid, amount_sompi: sompi(amountTv), fee_sompi: sompi(feeTv) }));
  throw new PartialSendError(news.message, parts, news); // it stopped half-way there: the rest is still owed
}

/** The user is to know of it before he pays this address again. */
export const wentOut = (to: string, amounts: readonly bigint[], at: number) =>
  new WentOutError(t('openPayment.wentOut', { amount: amounts.map(sompiText).join(' + '), time: formatDateTime(at) }), to);
