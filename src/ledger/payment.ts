// Payments: their bytes, how a wallet service drafts one, and how the device checks and signs it. The device trusts
// nothing: from what the draft discloses it makes the payment again, and compares.
import sodium from 'libsodium-wrappers';
import { type Bytes, concat, equal, fromHex, hash, Reader, toHex, u64, u8 } from './bytes';
import { MAX_INPUTS_PER_TX, MAX_PAYEES_PER_TX, MIN_FEE_SOMPI } from './fees';
import { addressOf, type Destination, type Network, NETWORKS, readAddress, signAsOwner, type ViewKey, viewKeyOf } from './keys';
import { commitmentOf, COPY_AT, exchange, type Note, nullifierOf, openCopy, OUTPUT_BYTES, sealCopy, sealOutput } from './notes';

export interface Payment {
  bytes: Bytes;
  network: Network;
  /** No later block may hold it. Milliseconds. */
  expires: number;
  fee: bigint;
  /** One-time key: the recipients make their secrets from it. */
  ephemeral: Bytes;
  nullifiers: Bytes[];
  /** The payees in order, then the change. */
  outputs: Bytes[];
}

export interface Payee {
  to: string;
  amount_sompi: string;
  memo: string;
}

/** What a wallet service answers to have a payment signed. */
export interface Draft {
  bundle_hex: string;
  /** The secret behind the one-time key, and who gets what; the change comes last. */
  disclosure: { secret: string; payees: Payee[] };
  /** The notes it spends. */
  spend_auth: { amount_sompi: string; blind: string }[];
}

/** What the user wants. A memo that is left out is not compared. */
export interface Order {
  network: Network;
  payees: { to: string; amount: bigint; memo?: string }[];
  maxFee: bigint;
}

const LIFETIME_MS = 3_600_000;
/** Time limits are cut to this, so that they don't tell when a payment was made. */
const COARSE_MS = 600_000;
const LATEST_LIMIT_MS = 24 * 3_600_000;

export function readPayment(from: Reader): Payment {
  const start = from.at;
  const network = NETWORKS[from.u8()];
  const expires = Number(from.u64());
  const fee = from.u64();
  const ephemeral = from.take(32);
  const [spent, made] = [from.u8(), from.u8()];
  if (!network || spent < 1 || spent > MAX_INPUTS_PER_TX || made < 2) throw new Error('This is not a payment.');
  const nullifiers = Array.from({ length: spent }, () => from.take(32));
  const outputs = Array.from({ length: made }, () => from.take(OUTPUT_BYTES));
  return { bytes: from.between(start, from.at), network, expires, fee, ephemeral, nullifiers, outputs };
}

export function paymentId({ bytes }: Payment): Bytes {
  return hash('payment', bytes);
}

/** `payees` without the change. `now`: the time of the newest block, in milliseconds. */
export function draftPayment(
  from: ViewKey,
  network: Network,
  notes: readonly Note[],
  payees: readonly Payee[],
  fee: bigint,
  recoverable: boolean,
  now: number,
): Draft {
  if (payees.length > MAX_PAYEES_PER_TX) throw new Error(`One payment can have at most ${MAX_PAYEES_PER_TX} recipients.`);
  const change = sum(notes.map(({ value }) => value)) - sum(payees.map(amountOf)) - fee;
  if (change < 0n) throw new Error('insufficient matured funds');
  const all = [...payees, { to: addressOf(from.self, network), amount_sompi: String(change), memo: '' }];
  const secret = sodium.randombytes_buf(32);
  const expires = Math.floor((now + LIFETIME_MS) / COARSE_MS) * COARSE_MS;
  const bytes = concat(
    u8(NETWORKS.indexOf(network)),
    u64(expires),
    u64(fee),
    sodium.crypto_scalarmult_base(secret),
    u8(notes.length),
    u8(all.length),
    ...notes.map((note) => nullifierOf(from.owner, commitmentOf(note, from.self.tag))),
    ...all.map((payee, index) => makeOutput(from, secret, index, payee, recoverable)),
  );
  return {
    bundle_hex: toHex(bytes),
    disclosure: { secret: toHex(secret), payees: all },
    spend_auth: notes.map(({ value, blind }) => ({ amount_sompi: String(value), blind: toHex(blind) })),
  };
}

function makeOutput(from: ViewKey, secret: Bytes, index: number, payee: Payee, recoverable: boolean): Bytes {
  const to = readAddress(payee.to);
  const output = sealOutput(secret, index, to, amountOf(payee), payee.memo);
  const copy = recoverable
    ? sealCopy(from, output, exchange(secret, to.box), to)
    : sodium.randombytes_buf(OUTPUT_BYTES - COPY_AT);
  return concat(output, copy);
}

const REFUSALS = {
  network: 'it is for another network.',
  expiry: "it could still be sent much later. Is this device's clock right?",
  payees: 'it pays somebody else too.',
  address: 'it pays another address.',
  amount: 'it pays another amount.',
  memo: 'it carries another memo.',
  change: 'its change goes to another address.',
  unreadable: 'its recipient could not read it.',
  history: 'your history would name another address.',
  coins: 'it spends other coins than it says.',
  dust: 'it merges coins that are not worth the fee.',
  sums: 'its amounts do not add up.',
  fee: 'its fee is too high.',
};

export type Refusal = keyof typeof REFUSALS;

/** The draft is not what was ordered. `code` says in what, for a text in the user's language. */
export class PaymentRefusedError extends Error {
  override readonly name = 'PaymentRefusedError';
  readonly code: Refusal;

  constructor(code: Refusal) {
    super(`This payment was not signed: ${REFUSALS[code]} Nothing was sent.`);
    this.code = code;
  }
}

function refuseUnless(holds: boolean, code: Refusal): asserts holds {
  if (!holds) throw new PaymentRefusedError(code);
}

/** Gives the signature in hexadecimal, or fails when draft and order differ. */
export function signPayment(spend: Bytes, draft: Draft, order: Order): string {
  const key = viewKeyOf(spend);
  const { payment, secret, payees, notes } = readDraft(draft);
  refuseUnless([payment, ...payees].every(({ network }) => network === order.network), 'network');
  refuseUnless(payment.expires <= Date.now() + LATEST_LIMIT_MS, 'expiry');
  checkPayees(key, payees, order);
  checkOutputs(key, payment, secret, payees);
  const commitments = checkNotes(key, payment, notes);

  const toItself = payees.every((payee) => isSame(payee, key.self));
  refuseUnless(!toItself || notes.every(({ value }) => value >= BigInt(MIN_FEE_SOMPI)), 'dust');
  const spent = sum(notes.map(({ value }) => value));
  refuseUnless(spent === sum(payees.map(({ amount }) => amount)) + payment.fee, 'sums');
  refuseUnless(payment.fee <= order.maxFee, 'fee');
  return toHex(signAsOwner(spend, spendHash(payment, commitments)));
}

/** Who gets an output, as the draft discloses it. */
interface Disclosed extends Destination {
  network: Network;
  amount: bigint;
  memo: string;
}

/** A draft comes from outside: what is none fails here, and the rest can rely on its form, though not on its word. */
export function readDraft(draft: Draft): { payment: Payment; secret: Bytes; payees: Disclosed[]; notes: Note[] } {
  try {
    const { bundle_hex, disclosure, spend_auth } = draft;
    const reader = new Reader(fromHex(bundle_hex));
    const payment = readPayment(reader);
    reader.end();
    return {
      payment,
      secret: fromHex(disclosure.secret, 32),
      payees: disclosure.payees.map((payee) => {
        if (typeof payee.memo !== 'string') throw new TypeError('This is not a memo.');
        return { ...readAddress(payee.to), amount: amountOf(payee), memo: payee.memo };
      }),
      notes: spend_auth.map((note) => ({ value: amountOf(note), blind: fromHex(note.blind, 24) })),
    };
  } catch (cause) {
    throw new Error('The wallet service prepared a damaged payment. Nothing was sent.', { cause });
  }
}

function checkPayees(key: ViewKey, payees: readonly Disclosed[], order: Order): void {
  refuseUnless(payees.length === order.payees.length + 1, 'payees');
  for (const [index, ordered] of order.payees.entries()) {
    const payee = payees[index]!;
    const wanted = readAddress(ordered.to);
    refuseUnless(wanted.network === order.network, 'network');
    refuseUnless(isSame(payee, wanted), 'address');
    refuseUnless(payee.amount === ordered.amount, 'amount');
    refuseUnless(ordered.memo === undefined || payee.memo === ordered.memo, 'memo');
  }
  refuseUnless(isSame(payees.at(-1)!, key.self), 'change');
}

function checkOutputs(key: ViewKey, payment: Payment, secret: Bytes, payees: readonly Disclosed[]): void {
  refuseUnless(equal(sodium.crypto_scalarmult_base(secret), payment.ephemeral), 'unreadable');
  refuseUnless(payment.outputs.length === payees.length, 'payees');
  for (const [index, output] of payment.outputs.entries()) {
    const payee = payees[index]!;
    const again = sealOutput(secret, index, payee, payee.amount, payee.memo);
    refuseUnless(equal(again, output.subarray(0, COPY_AT)), 'unreadable');
    // A private send has no copy to open.
    const copy = openCopy(key, output);
    refuseUnless(!copy || (isSame(copy.to, payee) && equal(copy.shared, exchange(secret, payee.box))), 'history');
  }
}

/** Gives the commitments of the notes spent. */
function checkNotes(key: ViewKey, payment: Payment, notes: readonly Note[]): Bytes[] {
  const commitments = notes.map((note) => commitmentOf(note, key.self.tag));
  const nullifiers = commitments.map((commitment) => toHex(nullifierOf(key.owner, commitment)));
  refuseUnless(new Set(nullifiers).size === nullifiers.length, 'coins');
  refuseUnless(nullifiers.join() === payment.nullifiers.map(toHex).join(), 'coins');
  return commitments;
}

/** What a payment is known by on the chain. */
export interface Traces {
  txid: string;
  /** No later block may hold it. Milliseconds, by the device's clock. */
  expires: number;
  /** Commitments of the notes it spends. Of two payments that spend the same one, the chain takes one. */
  notes: string[];
  /** Of those that it makes for the payer, and what each is worth in sompi. */
  change: Record<string, string>;
}

/** `now`: by the device's clock. Where that is ahead of the chain's, the time limit would seem to be over already. */
export function tracesOf({ self }: ViewKey, draft: Draft, now: number): Traces {
  const { payment, payees, notes } = readDraft(draft);
  return {
    txid: toHex(paymentId(payment)),
    expires: Math.max(payment.expires, now + LIFETIME_MS),
    notes: notes.map((note) => toHex(commitmentOf(note, self.tag))),
    change: Object.fromEntries(
      payees.flatMap((payee, place) => (isSame(payee, self) ? [[toHex(payment.outputs[place]!.subarray(0, 32)), String(payee.amount)]] : [])),
    ),
  };
}

/** What the owner signs: the whole payment, and the notes it spends. */
export function spendHash(payment: Payment, commitments: readonly Bytes[]): Bytes {
  return hash('spend', paymentId(payment), ...commitments);
}

const isSame = (one: Destination, other: Destination) => equal(one.box, other.box) && equal(one.tag, other.tag);

/** Amounts come from outside: only whole sompi count, and no more than 8 bytes hold. */
function amountOf({ amount_sompi: text }: { amount_sompi: string }): bigint {
  const amount = typeof text === 'string' && /^\d{1,20}$/.test(text) ? BigInt(text) : undefined;
  if (amount === undefined || amount !== BigInt.asUintN(64, amount)) throw new Error('This is not an amount in sompi.');
  return amount;
}

const sum = (values: readonly bigint[]) => values.reduce((total, value) => total + value, 0n);
