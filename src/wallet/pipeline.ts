// One payment, from the user's order to the broadcast. The wallet service prepares it; this device checks what was
// prepared and signs it. Only the viewing key and the signatures leave the device.
import type { AlreadySent, PreparedBundle, SubmitResult, WalletStatus } from '../connection/serviceRecords';
import { fvkHex, type PaymentSignatures } from '../custody/signer';
import '../i18n/en/app-send';
import '../i18n/en/modules';
import { t } from '../i18n/translate';
import { sompiText, toCoins } from '../ledger/amounts';
import { FEE_CAP_SOMPI } from '../ledger/fees';
import type { Network } from '../ledger/keys';
import { ageMs, clock } from '../platform/clock';
import { logError, logEvent, startSpan } from '../platform/eventLog';
import {
  clearUnknownSubmit,
  knownRequestId,
  markUnknownSubmit,
  partRequestId,
  rememberRest,
  requestIdFor,
  type WantedPayment,
  sendKeyOf,
} from '../stores/unknownSubmits';
import { exact, signPrepared } from './prepared';
import { FragmentedWalletError, PartialSendError, type SentPart, SubmitUnknownError } from './sendErrors';
import { awaitWithWarmingReports, type WarmingReports, withWarmingWaits } from './warming';

export interface Payment extends WantedPayment {
  seed: string;
  network: Network;
}

/** The wallet service, on behalf of one wallet: a wallet switched meanwhile must not get this payment. */
export interface PaymentService {
  status(): Promise<WalletStatus>;
  prepare(order: PrepareOrder): Promise<PreparedBundle>;
  submit(session: string, signatures: PaymentSignatures): Promise<SubmitResult>;
}

export interface PrepareOrder extends WantedPayment {
  fvkHex: string;
  /** Merges have none. */
  requestId?: string;
}

export type SendStage = 'warming' | 'proving' | 'signing' | 'broadcasting';

export interface SendProgress {
  /** Counted from 1. */
  part: number;
  /** Estimated. */
  parts: number;
  /** Whole coins. */
  sentTv: number;
  totalTv: number;
  warmingPct?: number;
  warmingEtaSecs?: number | undefined;
  /** What the service finishes first. */
  note?: string;
}

/** Amounts in sompi. */
export interface SendResult extends SentPart {
  txids: string[];
  parts: SentPart[];
}

/** A payment that was prepared while the user was still reading. */
export interface AheadPrepare {
  key: string;
  finishedAt?: number;
  promise: Promise<PreparedBundle>;
  rid: string;
  retry: boolean;
}

export const MAX_SEND_PARTS = 24;
export const AHEAD_REUSE_MS = 240_000;

interface SendOptions {
  service: PaymentService;
  onStage?: (stage: SendStage, progress: SendProgress) => void;
  /** Told of each transaction before its request id is forgotten. `rest`: sompi that are still owed. */
  onPart?: (part: SentPart, rest: bigint) => void;
  ahead?: AheadPrepare | undefined;
}

export async function sendNoncustodial(payment: Payment, options: SendOptions): Promise<SendResult> {
  const ahead = options.ahead && aheadMatches(options.ahead, payment) ? options.ahead : undefined;
  const multi = payment.multi === true;
  logEvent('send', 'start', { kind: 'noncustodial', multi, amount_vesh: toCoins(payment.amountSompi), adopted_ahead: Boolean(ahead) });
  const span = startSpan('send', 'done', { kind: 'noncustodial' });
  const sending = new Sending(payment, options, ahead);
  try {
    const result = await sending.run();
    span.end({ parts: result.parts.length, ...sending.figures, fee_sompi: result.fee_sompi });
    return result;
  } catch (error) {
    logError('send', 'error', error, { kind: 'noncustodial', stage: sending.stage, parts_sent: sending.parts.length });
    throw sending.explain(error);
  }
}

/** Starts at once. Not to be awaited: a failure only means that the payment is prepared later. */
export function prepareSendAhead(payment: Payment, service: PaymentService): AheadPrepare {
  const { rid, retry } = requestIdFor(payment);
  const prepare = async () => {
    const order = { ...orderOf(payment), fvkHex: await fvkHex(payment.seed), requestId: rid };
    return withWarmingWaits(() => service.prepare(order), () => service.status());
  };
  const ahead: AheadPrepare = { key: sendKeyOf(payment), promise: prepare(), rid, retry };
  ahead.promise.then(
    () => (ahead.finishedAt = clock.now()),
    () => {}, // prepared afresh when it is wanted
  );
  return ahead;
}

export function aheadMatches(ahead: AheadPrepare | undefined, payment: WantedPayment): boolean {
  if (!ahead || ahead.key !== sendKeyOf(payment)) return false;
  // Sent meanwhile from another tab: then it goes on under that attempt's id, or it would be paid twice.
  if ((knownRequestId(payment) ?? ahead.rid) !== ahead.rid) return false;
  return ahead.finishedAt === undefined || ageMs(ahead.finishedAt) < AHEAD_REUSE_MS;
}

/** Without the seed. */
const orderOf = ({ to, amountSompi, feeSompi, memo, multi, id }: WantedPayment): WantedPayment => ({ to, amountSompi, feeSompi, memo, multi, id });

class Sending {
  readonly parts: SentPart[] = [];
  stage: 'fvk' | 'prepare' | 'check' | 'sign' | 'submit' = 'fvk';

  readonly #payment: Payment;
  readonly #service: PaymentService;
  readonly #report: NonNullable<SendOptions['onStage']>;
  readonly #onPart: NonNullable<SendOptions['onPart']>;
  readonly #maxFee: bigint;
  readonly #request: { rid: string; retry: boolean };
  readonly #ahead: AheadPrepare | undefined;
  #viewKey = '';
  #estimate = 1;
  #spends = 0;
  #provingMs = 0;

  constructor(payment: Payment, { service, onStage = () => {}, onPart = () => {} }: SendOptions, ahead: AheadPrepare | undefined) {
    this.#payment = payment;
    this.#service = service;
    this.#report = onStage;
    this.#onPart = onPart;
    this.#maxFee = BigInt(Math.max(payment.feeSompi ?? 0, FEE_CAP_SOMPI));
    this.#ahead = ahead;
    this.#request = ahead ?? requestIdFor(payment);
  }

  get figures(): object {
    const [spends, ms] = [this.#spends, this.#provingMs];
    return { spends, ...(spends > 0 && { prove_ms_per_spend: Math.round(ms / spends) }) };
  }

  async run(): Promise<SendResult> {
    const span = startSpan('signer', 'op', { op: 'fvk' });
    this.#viewKey = await fvkHex(this.#payment.seed);
    span.end();

    const most = this.#payment.multi ? MAX_SEND_PARTS : 1;
    for (let owed = this.#payment.amountSompi; owed > 0n; ) {
      if (this.parts.length === most) throw new Error(this.#partialText(owed));
      const part = await this.#sendPart(owed);
      owed -= BigInt(part.amount_sompi);
      this.#take(part, owed);
    }
    const { parts } = this;
    return { ...parts[0]!, amount_sompi: sum(parts, 'amount_sompi'), fee_sompi: sum(parts, 'fee_sompi'), txids: parts.map(({ txid }) => txid), parts };
  }

  /** The page may die at any moment: what went out is written down at once. */
  #take(part: SentPart, rest: bigint): void {
    this.parts.push(part);
    this.#onPart(part, rest);
    const { rid } = this.#request;
    if (rest > 0n) rememberRest({ ...orderOf(this.#payment), amountSompi: rest }, partRequestId(rid, this.parts.length));
    else clearUnknownSubmit(rid);
  }

  /** Pays as much of what is owed as one transaction can. */
  async #sendPart(owed: bigint): Promise<SentPart> {
    this.stage = 'prepare';
    this.#tell('proving');
    const prepared = await this.#prepare(owed);
    if ('txid' in prepared) return prepared;

    this.stage = 'check';
    const { amount, fee } = this.#check(prepared, owed);
    this.stage = 'sign';
    this.#tell('signing');
    const signatures = await this.#sign(prepared, amount);
    this.#tell('broadcasting');
    const txid = await this.#submit(prepared.session, signatures, owed);
    // What was signed, whatever the answer says.
    return { txid, amount_sompi: Number(amount), fee_sompi: Number(fee) };
  }

  async #prepare(owed: bigint): Promise<PreparedBundle | SentPart> {
    const part = this.parts.length;
    const span = startSpan('send', 'prepare', { part: part + 1 });
    const order = this.#order(owed);
    const afresh = () => withWarmingWaits(() => this.#service.prepare(order), () => this.#service.status(), this.#waits());
    const ahead = part === 0 ? this.#ahead?.promise : undefined;
    let fromAhead = ahead !== undefined;
    try {
      const prepared = await (ahead
        ? awaitWithWarmingReports(ahead, () => this.#service.status(), this.#waits()).catch(() => {
            fromAhead = false;
            return afresh();
          })
        : afresh());
      const spends = prepared.spend_auth.length;
      this.#provingMs += span.end({ spends, fast_path: prepared.fast_path, from_ahead: fromAhead });
      this.#spends += spends;
      return prepared;
    } catch (error) {
      const sent = alreadySentOf(error);
      span.end(sent ? { already_sent: true } : { outcome: 'failed' });
      if (!sent) throw error;
      return this.#readAlreadySent(sent, owed);
    }
  }

  #order(owed: bigint): PrepareOrder {
    const requestId = partRequestId(this.#request.rid, this.parts.length);
    return { ...orderOf(this.#payment), amountSompi: owed, fvkHex: this.#viewKey, requestId };
  }

  /** This part went out in an earlier attempt whose end nobody knew. */
  #readAlreadySent(sent: AlreadySent, owed: bigint): SentPart {
    const [amount, fee] = [exact(sent, 'amount_sompi'), exact(sent, 'fee_sompi')];
    const isOurs = this.#request.retry && amount > 0n && fee >= 0n && (this.#payment.multi ? amount <= owed : amount === owed);
    if (!isOurs) throw new Error(t('noncustodial.amountChanged'));
    return { txid: sent.txid, amount_sompi: Number(amount), fee_sompi: Number(fee), earlier: true };
  }

  /** Before anything is signed. */
  #check(prepared: PreparedBundle, owed: bigint): { amount: bigint; fee: bigint } {
    const [amount, fee, rest] = [exact(prepared, 'amount_sompi'), exact(prepared, 'fee_sompi'), exact(prepared, 'remaining_sompi')];
    if (amount <= 0n || fee < 0n || rest < 0n || amount + rest !== owed) throw new Error(t('noncustodial.amountChanged'));
    if (!this.#payment.multi && rest !== 0n) throw new FragmentedWalletError(t('noncustodial.couldNotPrepareComplete'));
    if (this.parts.length === 0 && rest > 0n) this.#estimate = Number((owed + amount - 1n) / amount);
    if (fee > this.#maxFee) {
      throw new Error(t('noncustodial.feeAboveLimit', { fee: sompiText(fee), max: sompiText(this.#maxFee) }));
    }
    return { amount, fee };
  }

  async #sign(prepared: PreparedBundle, amountSompi: bigint): Promise<PaymentSignatures> {
    const { seed, network, to, memo } = this.#payment;
    const span = startSpan('send', 'sign', { part: this.parts.length + 1 });
    const signatures = await signPrepared(prepared, { seed, network, to, memo, amountSompi, maxFeeSompi: this.#maxFee });
    span.end({ spends: prepared.spend_auth.length });
    return signatures;
  }

  async #submit(session: string, signatures: PaymentSignatures, owed: bigint): Promise<string> {
    const part = this.parts.length;
    const { rid } = this.#request;
    // Another tab sends the same at this moment.
    if (part === 0 && (knownRequestId(this.#payment) ?? rid) !== rid) throw new Error(t('noncustodial.waitingPrevious'));
    this.stage = 'submit';
    // Before it leaves: from here on the page may die, and the payment still go out.
    markUnknownSubmit({ ...orderOf(this.#payment), amountSompi: owed }, partRequestId(rid, part));
    const span = startSpan('send', 'submit', { part: part + 1 });
    try {
      const { txid } = await this.#service.submit(session, signatures);
      span.end({ outcome: 'accepted' });
      return txid;
    } catch (error) {
      span.end({ outcome: 'failed', err: error instanceof Error ? error.name : 'Error' }, { lvl: 'warn' });
      if (!isClearRefusal(error)) throw new SubmitUnknownError(t('send.submitOutcomeUnknown'), { cause: error });
      // When a connection closes without an answer, browsers send the request again by themselves, and only the second
      // answer is seen. The service knows whether it has sent the payment before: it prepares none twice.
      const sent = await this.#service.prepare(this.#order(owed)).then(() => undefined, alreadySentOf);
      if (!sent) throw error;
      return sent.txid;
    }
  }

  /** What the caller gets for a failure. */
  explain(error: unknown): unknown {
    // What was unknown before this attempt still is. A refused submit is not certain either: the service may have sent
    // the payment on an earlier delivery, and not have said so.
    if (this.parts.length === 0 && this.stage !== 'submit' && !this.#request.retry) clearUnknownSubmit(this.#request.rid);
    const text = error instanceof Error ? error.message : String(error);
    if (this.parts.length > 0) return new PartialSendError(text, [...this.parts], error);
    const tooManyNotes = /needs more than.*input notes|send in smaller chunks/is.test(text);
    return !this.#payment.multi && tooManyNotes ? new FragmentedWalletError(t('noncustodial.nothingSent'), { cause: error }) : error;
  }

  #tell(stage: SendStage, more: Partial<SendProgress> = {}): void {
    const part = this.parts.length + 1;
    this.#report(stage, {
      part,
      parts: Math.max(this.#estimate, part),
      sentTv: toCoins(sum(this.parts, 'amount_sompi')),
      totalTv: toCoins(this.#payment.amountSompi),
      ...more,
    });
  }

  #waits(): WarmingReports {
    return {
      onWarming: ({ pct, etaSecs }) => this.#tell('warming', { warmingPct: pct, warmingEtaSecs: etaSecs }),
      onWarmDone: () => this.#tell('proving'),
      onWait: (note, secs) => this.#tell('warming', { note: secs < 5 ? note : t('noncustodial.noteWaited', { note, secs }) }),
    };
  }

  #partialText(owed: bigint): string {
    const sent = BigInt(sum(this.parts, 'amount_sompi'));
    return t('noncustodial.partialSent', { sent: sompiText(sent), n: this.parts.length, owed: sompiText(owed) });
  }
}

/** Only then is it certain that nothing went out. */
function isClearRefusal(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if (error.name === 'WalletdUnauthorizedError') return true;
  const { httpStatus, notWalletd, outcomeUnknown } = error as Error & {
    httpStatus?: number;
    notWalletd?: boolean;
    outcomeUnknown?: boolean;
  };
  if (httpStatus === undefined || outcomeUnknown) return false;
  return !notWalletd || (httpStatus >= 300 && httpStatus < 500);
}

function alreadySentOf(error: unknown): AlreadySent | undefined {
  const sent = error instanceof Error && 'alreadySent' in error ? (error.alreadySent as AlreadySent | undefined) : undefined;
  return typeof sent?.txid === 'string' ? sent : undefined;
}

const sum = (parts: readonly SentPart[], name: 'amount_sompi' | 'fee_sompi') => parts.reduce((total, part) => total + part[name], 0);
