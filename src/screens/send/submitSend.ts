// From "Confirm & send" to an outcome that the screen can show. It does not need the screen to stay.
import { activeWalletToken } from '../../connection/walletTokens';
import { resolveDeviceSeed } from '../../custody/deviceSeeds';
import '../../i18n/en/app-send';
import '../../i18n/en/modules';
import { friendlyError } from '../../i18n/serverErrors';
import { t } from '../../i18n/translate';
import { sompiText, toCoins } from '../../ledger/amounts';
import { clock } from '../../platform/clock';
import { engineBusy, setEngineBusy } from '../../stores/engineBusy';
import { loadLocalTxs } from '../../stores/sentLog';
import { recordTiming } from '../../stores/timing';
import { knownRequestId, markUnknownSubmit, type SamePayment } from '../../stores/unknownSubmits';
import { activeNoteWork } from '../../wallet/noteWork';
import { paymentService } from '../../wallet/paymentService';
import { type AheadPrepare, prepareSendAhead, type SendProgress, type SendStage, sendNoncustodial } from '../../wallet/pipeline';
import { FragmentedWalletError, PartialSendError, type SentPart } from '../../wallet/sendErrors';
import { checkWallet, LockedError, type Payer, spendingKey, WALLET_CHANGED_MID_SEND } from './spendingKey';

export type SendOutcome =
  | { end: 'sent'; parts: readonly SentPart[] }
  /** `rest`: sompi that are still owed. */
  | { end: 'partly'; parts: readonly SentPart[]; rest: bigint; message: string }
  /** It does not fit into one transaction. Nothing was sent. */
  | { end: 'fragmented'; message: string }
  /** The device has no key for it, and what was typed is none. Nothing was sent. */
  | { end: 'locked'; message: string }
  | { end: 'failed'; message: string };

interface SubmitOptions {
  /** The wallet that the payment was reviewed for. */
  payer: Payer;
  /** When the user began to read what is to be paid. */
  reviewedAt: number;
  /** The service is ready to pay. */
  warm: boolean;
  /** Recovery phrase or key; it unlocks a wallet that has none on this device. */
  typedSeed: string;
  inParts: boolean;
  ahead: AheadPrepare | undefined;
  onStage: (stage: SendStage, progress: SendProgress) => void;
}

export async function submitSend(order: SamePayment, options: SubmitOptions): Promise<SendOutcome> {
  // The screen may have been left and opened again while a payment runs.
  if (engineBusy()) return { end: 'failed', message: t('noncustodial.waitingPrevious') };
  setEngineBusy(true);
  try {
    return { end: 'sent', parts: await pay(order, options) };
  } catch (error) {
    return outcomeOf(error, order);
  } finally {
    setEngineBusy(false);
  }
}

async function pay(order: SamePayment, options: SubmitOptions): Promise<SentPart[]> {
  const { payer, reviewedAt, warm, typedSeed, inParts, ahead, onStage } = options;
  const seed = await spendingKey(payer, typedSeed, { needed: 'send.needSeed', wrong: 'send.wrongSeed' });
  const merge = activeNoteWork();
  if (merge) {
    const nothingYet = { part: 1, parts: 1, sentTv: 0, totalTv: toCoins(order.amountSompi) };
    onStage('warming', { ...nothingYet, note: t('send.finishingMerge') });
    await merge;
  }
  checkWallet(payer);
  const start = clock.pageNow();
  const payment = { ...sameAttempt({ ...order, multi: inParts }), seed, network: payer.network };
  const { parts } = await sendNoncustodial(payment, {
    service: paymentService(payer.token),
    ahead: merge ? undefined : ahead, // the merge may have taken the notes it was to spend
    onStage(stage, progress) {
      // The last moment: what is remembered of a broadcast is kept for the wallet in use.
      if (stage === 'broadcasting') {
        checkWallet(payer);
        checkOtherTabs(order, reviewedAt);
      }
      onStage(stage, progress);
    },
  });
  recordTiming('prepare', payer.token, parts.length, clock.pageNow() - start, warm);
  return parts;
}

/** The draft is there for all tabs, and one may have paid it while this one prepared or waited for its turn. */
function checkOtherTabs({ to, amountSompi }: SamePayment, since: number): void {
  const paid = loadLocalTxs().find((tx) => tx.to === to && tx.amountTv === toCoins(amountSompi) && tx.ts >= since);
  if (paid) throw new Error(`already sent (transaction ${paid.txid})`);
}

/**
 * An attempt whose end nobody knows is repeated as it was made, in one transaction or in parts: otherwise the service
 * takes it for another payment, and pays twice.
 */
function sameAttempt(payment: SamePayment): SamePayment {
  const inParts = { ...payment, multi: true };
  if (knownRequestId(inParts)) return inParts;
  const whole = knownRequestId({ ...payment, multi: false });
  if (!payment.multi || !whole) return payment;
  // It was lost, and fits into one transaction no longer. In parts it is still the same payment.
  markUnknownSubmit(inParts, whole);
  return inParts;
}

function outcomeOf(error: unknown, order: SamePayment): SendOutcome {
  const isOtherWallet = error instanceof Error && error.message === WALLET_CHANGED_MID_SEND;
  if (error instanceof PartialSendError) {
    const { parts } = error;
    const rest = parts.reduce((owed, { amount_sompi }) => owed - BigInt(amount_sompi), order.amountSompi);
    const message = t('send.partialRecorded', {
      message: isOtherWallet ? '' : friendlyError(error),
      sent: sompiText(order.amountSompi - rest),
      remaining: sompiText(rest),
    });
    return { end: 'partly', parts, rest, message: message.trim() };
  }
  if (isOtherWallet) return { end: 'failed', message: t('send.walletChanged') };
  if (error instanceof LockedError) return { end: 'locked', message: error.message };
  if (error instanceof FragmentedWalletError) {
    return { end: 'fragmented', message: t('send.fragmentedNothingSent', { message: error.message }) };
  }
  return { end: 'failed', message: friendlyError(error) };
}

/** Has the payment prepared while the user still reads. Nothing comes of it when the device has no key yet. */
export async function prepareAhead(order: SamePayment, payer: Payer, closed: AbortSignal): Promise<AheadPrepare | undefined> {
  const isOver = () => closed.aborted || engineBusy() || activeWalletToken() !== payer.token;
  if (isOver()) return undefined;
  const seed = await resolveDeviceSeed(payer.address).catch(() => undefined); // says so when it is to be paid
  if (!seed || isOver()) return undefined;
  return prepareSendAhead({ ...sameAttempt(order), seed, network: payer.network }, paymentService(payer.token));
}
