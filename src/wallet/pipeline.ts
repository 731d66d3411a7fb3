// One payment, from the user's order to the broadcast. The wallet service prepares it; this device checks what was
// prepared and signs it. Only the viewing key and the signatures leave the device.
import type { AlreadySent, HistoryPage, PreparedBundle, SubmitResult, WalletStatus } from '../connection/serviceRecords';
import { AlreadySentError, messageOf, RefusedError } from '../connection/walletdErrors';
import { activeWalletToken } from '../connection/walletTokens';
import { addressFromSeed, fvkHex, type PaymentSignatures, paymentTraces } from '../custody/signer';
import '../i18n/en/additions';
import '../i18n/en/app-send';
import { formatDateTime } from '../i18n/language';
import '../i18n/en/modules';
import { t } from '../i18n/translate';
import { sompiText, toCoins } from '../ledger/amounts';
import type { Network } from '../ledger/keys';
import type { Traces } from '../ledger/payment';
import { ageMs, clock } from '../platform/clock';
import { logError, logEvent, startSpan } from '../platform/eventLog';
import {
  closeOrders,
  closeSent,
  notesOf,
  openAttemptsAt,
  type OpenOrder,
  type OpenPayment,
  openPayment,
  shareNote,
  signedWith,
} from '../stores/openPayments';
import {
  clearUnknownSubmit,
  forgetRequestsFor,
  knownRequestId,
  markUnknownSubmit,
  partRequestId,
  requestIdFor,
  sendKeyOf,
  UNKNOWN_SUBMIT_TTL_MS,
  type WantedPayment,
} from '../stores/unknownSubmits';
import { exact, signPrepared } from './prepared';
import {
  AskRecipientError,
  FragmentedWalletError,
  PartialSendError,
  type SentPart,
  StillOpenError,
  SubmitUnknownError,
  WentOutError,
} from './sendErrors';
import { spendableSompi } from './statusAmounts';
import { awaitWithWarmingReports, type WarmingReports, withWarmingWaits } from './warming';

export interface Payment extends WantedPayment {
  seed: string;
  network: Network;
  feeLimit: FeeLimit;
}

/** What the user has read that the fee may be at most, in sompi. */
export interface FeeLimit {
  /** Of one transaction. */
  each: bigint;
  /** Of all in which the payment goes out. */
  inAll?: bigint | undefined;
}

/**
 * Who prepares and broadcasts, on behalf of one wallet: a wallet switched meanwhile must not get this payment. A refusal is
 * a `RefusedError`, and an `AlreadySentError` when the request id was broadcast before. After any other failure of
 * `submit` nobody knows whether the payment went out.
 */
export interface PaymentService {
  status(): Promise<WalletStatus>;
  prepare(order: PrepareOrder): Promise<PreparedBundle>;
  submit(session: string, signatures: PaymentSignatures): Promise<SubmitResult>;
  /** All of it, with the newest. */
  history(): Promise<HistoryPage>;
}

export interface PrepareOrder extends WantedPayment {
  fvkHex: string;
  /** Merges have none. */
  requestId?: string;
  /** Commitments of notes: it is to spend at least one of them. */
  oneOf?: readonly string[] | undefined;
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
  /** What the wallet could spend just before. */
  spendable?: bigint;
  promise: Promise<PreparedBundle>;
  rid: string;
  retry: boolean;
}

export const MAX_SEND_PARTS = 24;
export const AHEAD_REUSE_MS = 240_000;

interface SendOptions {
  service: PaymentService;
  /** The user pays although an earlier attempt, which can go out no longer, may have arrived. */
  paysAgain?: boolean | undefined;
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
export function prepareSendAhead(payment: Omit<Payment, 'feeLimit'>, service: PaymentService): AheadPrepare {
  const { rid, retry } = requestIdFor(payment);
  const prepare = async () => {
    const { seed, network } = payment;
    const oneOf = notesOf(openAttemptsAt(await addressFromSeed(seed, network), payment));
    const order = { ...orderOf(payment), fvkHex: await fvkHex(seed), requestId: rid, oneOf };
    ahead.spendable = spendableSompi(await service.status());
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

/** Why a payment was not prepared: it takes more notes than one transaction spends. */
export const isTooLarge = (error: unknown) => /needs more than.*input notes|send in smaller chunks/is.test(messageOf(error));
/** Or all notes together do not suffice, or are but dust. */
export const lacksFunds = (error: unknown) => /insufficient matured funds|balance is below the minimum network fee/i.test(messageOf(error));

/** Without the seed. */
const orderOf = ({ to, amountSompi, feeSompi, memo, multi, id }: WantedPayment): WantedPayment => ({ to, amountSompi, feeSompi, memo, multi, id });

class Sending {
  readonly parts: SentPart[] = [];
  stage: 'fvk' | 'history' | 'prepare' | 'check' | 'sign' | 'submit' = 'fvk';

  readonly #payment: Payment;
  readonly #service: PaymentService;
  readonly #report: NonNullable<SendOptions['onStage']>;
  readonly #onPart: NonNullable<SendOptions['onPart']>;
  readonly #paysAgain: boolean;
  #ahead: AheadPrepare | undefined;
  #request: { rid: string; retry: boolean };
  /** The wallet that pays, also when another one is chosen meanwhile. */
  readonly #token = activeWalletToken() ?? '';
  #viewKey = '';
  /** Address of the paying wallet. */
  #payer = '';
  #estimate = 1;
  #spends = 0;
  #provingMs = 0;

  constructor(payment: Payment, options: SendOptions, ahead: AheadPrepare | undefined) {
    const { service, onStage = () => {}, onPart = () => {}, paysAgain = false } = options;
    this.#payment = payment;
    this.#service = service;
    this.#report = onStage;
    this.#onPart = onPart;
    this.#paysAgain = paysAgain;
    this.#ahead = ahead;
    this.#request = ahead ?? requestIdFor(payment, this.#token);
  }

  get figures(): object {
    const [spends, ms] = [this.#spends, this.#provingMs];
    return { spends, ...(spends > 0 && { prove_ms_per_spend: Math.round(ms / spends) }) };
  }

  async run(): Promise<SendResult> {
    const { seed, network, amountSompi, multi } = this.#payment;
    const span = startSpan('signer', 'op', { op: 'fvk' });
    this.#viewKey = await fvkHex(seed);
    span.end();
    this.#payer = await addressFromSeed(seed, network);

    const most = multi ? MAX_SEND_PARTS : 1;
    let part = await this.#findSent();
    for (let owed = amountSompi; ; part = undefined) {
      part ??= await this.#sendPart(owed);
      owed -= BigInt(part.amount_sompi);
      this.#take(part, owed);
      if (owed <= 0n) break;
      if (this.parts.length >= most) throw new Error(this.#partialText(owed));
    }
    const { parts } = this;
    return { ...parts[0]!, amount_sompi: sum(parts, 'amount_sompi'), fee_sompi: sum(parts, 'fee_sompi'), txids: parts.map(({ txid }) => txid), parts };
  }

  /** Looks whether an earlier attempt whose end was unknown has gone out. */
  async #findSent(): Promise<SentPart | undefined> {
    const open = openAttemptsAt(this.#payer, this.#payment);
    if (open.length === 0) return undefined;
    this.stage = 'history';
    const known = await knownTxids(this.#service);
    for (const order of open) {
      const sent = order.payments.find(({ txid }) => known.has(txid));
      if (!sent) continue;
      if (this.#isSame(order, sent)) {
        return { txid: sent.txid, amount_sompi: Number(sent.amount), fee_sompi: Number(sent.fee), earlier: true };
      }
      closeSent(this.#payer, this.#payment, sent.txid);
      forgetRequestsFor(this.#payment, this.#token);
      this.#ahead = undefined;
      this.#request = requestIdFor(this.#payment, this.#token);
      throw new WentOutError(t('openPayment.wentOut', { amount: sompiText(BigInt(sent.amount)), time: formatDateTime(sent.at) }));
    }
    return undefined;
  }

  #isSame(order: OpenOrder, { amount, owed, memo, at }: OpenPayment): boolean {
    const { amountSompi, memo: wanted = '', id } = this.#payment;
    // A list's line stays the same payment, however late it is tried again.
    if (id !== undefined && order.id === id) return BigInt(amount) <= amountSompi;
    // Weeks later it would be another one.
    return BigInt(owed) === amountSompi && memo === wanted.trim() && ageMs(at) < UNKNOWN_SUBMIT_TTL_MS;
  }

  /** The page may die at any moment: what went out is written down at once. */
  #take(part: SentPart, rest: bigint): void {
    this.parts.push(part);
    this.#onPart(part, rest);
    closeSent(this.#payer, this.#payment, part.txid);
    forgetRequestsFor(this.#payment, this.#token);
    if (rest > 0n) markUnknownSubmit(this.#part(rest), partRequestId(this.#request.rid, this.parts.length), this.#token);
  }

  /** What is still owed is a payment of its own. */
  #part(owed: bigint): WantedPayment {
    return { ...orderOf(this.#payment), amountSompi: owed };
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
    const traces = await paymentTraces(this.#viewKey, prepared);
    this.#tell('broadcasting');
    const memo = this.#payment.memo?.trim() ?? '';
    await this.#submit(prepared.session, signatures, traces, { amount: String(amount), fee: String(fee), owed: String(owed), memo });
    // What was signed, whatever the answer says.
    return { txid: traces.txid, amount_sompi: Number(amount), fee_sompi: Number(fee) };
  }

  async #prepare(owed: bigint): Promise<PreparedBundle | SentPart> {
    const part = this.parts.length;
    const span = startSpan('send', 'prepare', { part: part + 1 });
    const afresh = () => withWarmingWaits(() => this.#service.prepare(this.#order(owed)), () => this.#service.status(), this.#waits());
    const ahead = part === 0 ? this.#ahead : undefined;
    try {
      let prepared = ahead && (await awaitWithWarmingReports(ahead.promise, () => this.#service.status(), this.#waits()).catch(() => undefined));
      if (prepared && (await this.#hasChanged(ahead?.spendable))) prepared = undefined;
      if (prepared && !this.#stillFits(await paymentTraces(this.#viewKey, prepared))) prepared = undefined;
      const fromAhead = prepared !== undefined;
      prepared ??= await afresh();
      const spends = prepared.spend_auth.length;
      this.#provingMs += span.end({ spends, fast_path: prepared.fast_path, from_ahead: fromAhead });
      this.#spends += spends;
      return prepared;
    } catch (error) {
      const wasSent = error instanceof AlreadySentError;
      span.end(wasSent ? { already_sent: true } : { outcome: 'failed' });
      if (!wasSent) throw error;
      return this.#readAlreadySent(error.sent, owed);
    }
  }

  #order(owed: bigint): PrepareOrder {
    const requestId = partRequestId(this.#request.rid, this.parts.length);
    const oneOf = notesOf(openAttemptsAt(this.#payer, this.#payment));
    return { ...this.#part(owed), fvkHex: this.#viewKey, requestId, oneOf };
  }

  /** This part went out in an earlier attempt whose end nobody knew. */
  #readAlreadySent(sent: AlreadySent, owed: bigint): SentPart {
    const [amount, fee] = [exact(sent, 'amount_sompi'), exact(sent, 'fee_sompi')];
    const isOurs = this.#request.retry && amount > 0n && fee >= 0n && (this.#payment.multi ? amount <= owed : amount === owed);
    const isCounted = this.parts.some(({ txid }) => txid === sent.txid);
    const open = openAttemptsAt(this.#payer, this.#payment).flatMap(({ payments }) => payments);
    const isKnown = open.length === 0 || open.some(({ txid }) => txid === sent.txid);
    if (!isOurs || isCounted || !isKnown) throw new Error(t('noncustodial.amountChanged'));
    return { txid: sent.txid, amount_sompi: Number(amount), fee_sompi: Number(fee), earlier: true };
  }

  /** Before anything is signed. */
  #check(prepared: PreparedBundle, owed: bigint): { amount: bigint; fee: bigint } {
    const [amount, fee, rest] = [exact(prepared, 'amount_sompi'), exact(prepared, 'fee_sompi'), exact(prepared, 'remaining_sompi')];
    if (amount <= 0n || fee < 0n || rest < 0n || amount + rest !== owed) throw new Error(t('noncustodial.amountChanged'));
    if (!this.#payment.multi && rest !== 0n) throw new FragmentedWalletError(t('noncustodial.couldNotPrepareComplete'));
    // The largest notes go first, so that later parts carry less.
    if (rest > 0n) this.#estimate = this.parts.length + Number((owed + amount - 1n) / amount);
    const limit = this.#feeLimit();
    if (fee > limit) throw new Error(t('noncustodial.feeAboveLimit', { fee: sompiText(fee), max: sompiText(limit) }));
    return { amount, fee };
  }

  #feeLimit(): bigint {
    return feeLeft(this.#payment.feeLimit, this.parts);
  }

  async #sign(prepared: PreparedBundle, amountSompi: bigint): Promise<PaymentSignatures> {
    const { seed, network, to, memo } = this.#payment;
    const span = startSpan('send', 'sign', { part: this.parts.length + 1 });
    const signatures = await signPrepared(prepared, { seed, network, to, memo, amountSompi, maxFeeSompi: this.#feeLimit() });
    span.end({ spends: prepared.spend_auth.length });
    return signatures;
  }

  /**
   * Another device may have spent the notes since. The network would refuse this payment then, and as nobody can tell that
   * from a lie, its payee could not be paid for an hour.
   */
  async #hasChanged(spendable: bigint | undefined): Promise<boolean> {
    return this.#service.status().then((status) => spendableSompi(status) !== spendable, () => true);
  }

  /** Since it was prepared, its notes may have gone elsewhere, or an attempt at this order have come to an unknown end. */
  #stillFits(traces: Traces): boolean {
    const open = openAttemptsAt(this.#payer, this.#payment).flatMap(({ payments }) => payments);
    const taken = signedWith(this.#payer, traces.notes).filter(({ txid }) => !open.some((payment) => payment.txid === txid));
    return taken.length === 0 && this.#missed(traces).length === 0;
  }

  /** Earlier attempts that could go out beside a payment that spends these notes. */
  #missed({ notes }: Traces): OpenOrder[] {
    return openAttemptsAt(this.#payer, this.#payment).filter((open) => !shareNote(open.notes, notes));
  }

  /** Nothing leaves the device that could pay the order a second time. */
  #ruleOutOthers(traces: Traces): void {
    const missed = this.#missed(traces);
    if (missed.length === 0) return;
    const until = Math.max(...missed.map((open) => open.until));
    if (clock.now() <= until) throw new StillOpenError(t('openPayment.wait', { time: formatDateTime(until) }));
    if (!this.#paysAgain) throw new AskRecipientError(t('openPayment.ask'), missed.flatMap(({ payments }) => payments));
    closeOrders(missed);
    forgetRequestsFor(this.#payment, this.#token);
  }

  async #submit(session: string, signatures: PaymentSignatures, traces: Traces, facts: Omit<OpenPayment, 'txid' | 'at'>): Promise<void> {
    const part = this.parts.length;
    const { rid } = this.#request;
    // Another tab may have been faster: this is looked at now, in the same step in which it is written.
    this.#ruleOutOthers(traces);
    if (part === 0 && (knownRequestId(this.#payment, this.#token) ?? rid) !== rid) throw new Error(t('noncustodial.waitingPrevious'));
    this.stage = 'submit';
    // Before it leaves: from here on the page may die, and the payment still go out.
    openPayment(this.#payer, this.#payment, { ...facts, txid: traces.txid }, traces);
    markUnknownSubmit(this.#part(BigInt(facts.owed)), partRequestId(rid, part), this.#token);
    const span = startSpan('send', 'submit', { part: part + 1 });
    try {
      await this.#service.submit(session, signatures);
      span.end({ outcome: 'accepted' });
    } catch (error) {
      span.end({ outcome: 'failed', err: error instanceof Error ? error.name : 'Error' }, { lvl: 'warn' });
      if (!(error instanceof RefusedError)) {
        // Typed anew, a payment could be another one to us. An order on a list stays the same.
        const isListed = this.#payment.id !== undefined;
        throw new SubmitUnknownError(t(isListed ? 'serverError.browserUnknown' : 'send.submitOutcomeUnknown'), { cause: error });
      }
      // When a connection closes without an answer, browsers send the request again by themselves, and only the second
      // answer is seen: a refusal of what has gone out.
      const known = await knownTxids(this.#service).catch(() => undefined);
      if (known?.has(traces.txid)) return;
      throw new SubmitUnknownError(t('openPayment.refused', { time: formatDateTime(traces.expires) }), { cause: error });
    }
  }

  /** What the caller gets for a failure. */
  explain(error: unknown): unknown {
    // What was unknown before this attempt still is. A refused submit is not certain either: the service may have sent
    // the payment on an earlier delivery, and not have said so.
    if (this.parts.length === 0 && this.stage !== 'submit' && !this.#request.retry) clearUnknownSubmit(this.#request.rid);
    const text = error instanceof Error ? error.message : String(error);
    if (this.parts.length > 0) return new PartialSendError(text, [...this.parts], error);
    return !this.#payment.multi && isTooLarge(error) ? new FragmentedWalletError(t('noncustodial.nothingSent'), { cause: error }) : error;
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

/** What the next transaction may cost. What went out in earlier attempts was paid for then. */
export function feeLeft({ each, inAll }: FeeLimit, parts: readonly SentPart[] = []): bigint {
  if (inAll === undefined) return each;
  const left = inAll - BigInt(sum(parts.filter(({ earlier }) => !earlier), 'fee_sompi'));
  return left < 0n ? 0n : left < each ? left : each;
}

/** Of all payments that the wallet has made, also those on their way. */
export async function knownTxids(service: PaymentService): Promise<ReadonlySet<string>> {
  const { rows, pendingOutgoing } = await service.history();
  return new Set([...rows, ...pendingOutgoing].map(({ txid }) => txid));
}

const sum = (parts: readonly SentPart[], name: 'amount_sompi' | 'fee_sompi') => parts.reduce((total, part) => total + part[name], 0);
