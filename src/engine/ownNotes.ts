// One wallet's notes and history, as a scan of the chain finds them.
import type { HistoryRow } from '../connection/serviceRecords';
import { toCoins } from '../ledger/amounts';
import { type Bytes, toHex } from '../ledger/bytes';
import type { Block } from '../ledger/chain';
import { addressOf, type Network, type ViewKey } from '../ledger/keys';
import { commitmentOf, nullifierOf, openCopy, openMemo, openOutput, outputKeys } from '../ledger/notes';
import { type Payment, paymentId } from '../ledger/payment';

export interface OwnNote {
  /** Its commitment, in hexadecimal: stays the same whatever the chain does. */
  position: string;
  value: bigint;
  blind: Bytes;
  /** Number of its leaf in the note tree. */
  leaf: number;
}

/** A payment that the chain does not show yet. */
export interface Sent {
  positions: string[];
  outflow: bigint;
  /** Chain time in milliseconds when it has expired at the latest. */
  until: number;
}

type Flying = { txid: string } & Pick<Sent, 'positions' | 'outflow'>;

/** A waiting payment, as far as it concerns this wallet. */
interface Waiting {
  txid: string;
  nullifiers: string[];
  /** What this wallet gets from it. */
  own: bigint;
}

export type StoredRow = Omit<HistoryRow, 'confs'>;

export class OwnNotes {
  readonly notes = new Map<string, OwnNote>();
  /** Oldest first. */
  readonly rows: StoredRow[] = [];
  readonly sent = new Map<string, Sent>();
  readonly #byNullifier = new Map<string, string>();
  readonly #txids = new Set<string>();
  #waiting = new Map<string, Waiting>();

  readonly #view: ViewKey;
  readonly #network: Network;

  constructor(view: ViewKey, network: Network) {
    this.#view = view;
    this.#network = network;
  }

  addNote(note: OwnNote, commitment: Bytes): void {
    this.notes.set(note.position, note);
    this.#byNullifier.set(toHex(nullifierOf(this.#view.owner, commitment)), note.position);
  }

  addRow(row: StoredRow): void {
    this.rows.push(row);
    this.#txids.add(row.txid);
  }

  /** A payment that the chain shows already is no longer under way. */
  markSent(txid: string, sent: Sent): void {
    if (!this.#txids.has(txid)) this.sent.set(txid, sent);
  }

  /** `shared`: what the miner's one-time key and the view secret make. */
  takeCoinbase({ coinbase, daa, time }: Block, shared: Bytes, leaf: number): void {
    const { value, ephemeral, commitment } = coinbase;
    if (value === 0n) return;
    const { blind } = outputKeys(shared, ephemeral, daa);
    const position = toHex(commitment);
    if (toHex(commitmentOf({ value, blind }, this.#view.self.tag)) !== position) return;
    this.addNote({ position, value, blind, leaf }, commitment);
    this.addRow({ ...rowOf(position, 'coinbase', daa, time), ...amounts(value, 0n) });
  }

  takePayment({ daa, time }: Block, payment: Payment, shared: Bytes, firstLeaf: number): void {
    const own = this.#openOwn(payment, shared);
    const spent = payment.nullifiers.map((nullifier) => this.#byNullifier.get(toHex(nullifier))).filter((one) => one !== undefined);
    if (own.length === 0 && spent.length === 0) return;

    const txid = toHex(paymentId(payment));
    const spentValue = sum(spent.map((position) => this.notes.get(position)?.value ?? 0n));
    for (const position of spent) this.#remove(position);
    for (const { index, value, blind } of own) {
      const commitment = payment.outputs[index]!.subarray(0, 32);
      if (value > 0n) this.addNote({ position: toHex(commitment), value, blind, leaf: firstLeaf + index }, commitment);
    }
    this.sent.delete(txid);
    this.#waiting.delete(txid);

    const rows =
      spent.length > 0
        ? this.#sentRows(payment, own, spentValue, rowOf(txid, 'sent', daa, time))
        : own
            .filter(({ value }) => value > 0n)
            .map(({ value, memo }) => ({ ...rowOf(txid, 'received', daa, time), ...amounts(value, 0n), ...says({ memo }) }));
    // The newest row is read first, and a payment's first payee before its second.
    for (const row of rows.reverse()) this.addRow(row);
  }

  /** One row for each payee, the fee in the first; one in all when the payment tells nothing about them. */
  #sentRows(payment: Payment, own: readonly OwnOutput[], spentValue: bigint, row: RowHead): StoredRow[] {
    const rows: StoredRow[] = [];
    for (const [index, output] of payment.outputs.slice(0, -1).entries()) {
      const fee = index === 0 ? payment.fee : 0n;
      const mine = own.find((one) => one.index === index);
      if (mine) {
        // What comes back to the wallet has not left it.
        rows.push({ ...row, ...amounts(0n, fee), ...says({ memo: mine.memo }) });
        continue;
      }
      const copy = openCopy(this.#view, output);
      const keys = copy && outputKeys(copy.shared, payment.ephemeral, index);
      const note = keys && openOutput(output, keys, copy.to.tag);
      if (!note) {
        const left = spentValue - payment.fee - sum(own.map(({ value }) => value));
        return [{ ...row, ...amounts(left, payment.fee) }];
      }
      const recipient = addressOf(copy.to, this.#network);
      rows.push({ ...row, ...amounts(note.value, fee), ...says({ recipient, memo: openMemo(output, keys) }) });
    }
    return rows;
  }

  #openOwn(payment: Payment, shared: Bytes): OwnOutput[] {
    const own: OwnOutput[] = [];
    payment.outputs.forEach((output, index) => {
      const keys = outputKeys(shared, payment.ephemeral, index);
      const note = openOutput(output, keys, this.#view.self.tag);
      if (note) own.push({ index, ...note, memo: openMemo(output, keys) });
    });
    return own;
  }

  #remove(position: string): void {
    this.notes.delete(position);
    // A payment that wanted to spend this note can never be made any more.
    for (const [txid, { positions }] of this.sent) if (positions.includes(position)) this.sent.delete(txid);
  }

  /** `exchange`: makes the shared secret of a one-time key. */
  setMempool(payments: ReadonlyMap<string, Payment>, exchange: (ephemeral: Bytes) => Bytes): void {
    const known = this.#waiting;
    this.#waiting = new Map(
      [...payments].map(([key, payment]) => {
        const before = known.get(key);
        if (before) return [key, before];
        const own = sum(this.#openOwn(payment, exchange(payment.ephemeral)).map(({ value }) => value));
        return [key, { txid: key, nullifiers: payment.nullifiers.map(toHex), own }];
      }),
    );
  }

  /** Payments under way: those sent from here, and those that others made with the same key. */
  inFlight(chainTime: number): Flying[] {
    const flying = new Map<string, Flying>();
    for (const [txid, sent] of this.sent) if (sent.until > chainTime) flying.set(txid, { txid, ...sent });
    for (const { txid, nullifiers, own } of this.#waiting.values()) {
      const positions = this.#spentBy(nullifiers);
      if (positions.length === 0 || flying.has(txid) || this.#txids.has(txid)) continue;
      flying.set(txid, { txid, positions, outflow: sum(positions.map((one) => this.notes.get(one)!.value)) - own });
    }
    return [...flying.values()];
  }

  /** What others are paying to this wallet right now. */
  pendingIn(): bigint {
    const others = [...this.#waiting.values()].filter(
      ({ txid, nullifiers }) => !this.#txids.has(txid) && !this.sent.has(txid) && this.#spentBy(nullifiers).length === 0,
    );
    return sum(others.map(({ own }) => own));
  }

  #spentBy(nullifiers: readonly string[]): string[] {
    return nullifiers
      .map((nullifier) => this.#byNullifier.get(nullifier))
      .filter((position) => position !== undefined && this.notes.has(position)) as string[];
  }
}

interface OwnOutput {
  index: number;
  value: bigint;
  blind: Bytes;
  memo: string;
}

type RowHead = Pick<StoredRow, 'txid' | 'kind' | 'daaScore' | 'timestamp'>;

/** Only what there is: a row without a memo has none. */
const says = (texts: { recipient?: string; memo?: string }) =>
  Object.fromEntries(Object.entries(texts).filter(([, text]) => text));

const rowOf = (txid: string, kind: StoredRow['kind'], daaScore: number, timestamp: number): RowHead => ({
  txid,
  kind,
  daaScore,
  timestamp,
});

const amounts = (value: bigint, fee: bigint) => ({
  amountVesh: toCoins(value),
  amountSompi: String(value),
  feeSompi: String(fee),
});

const sum = (values: readonly bigint[]) => values.reduce((total, value) => total + value, 0n);
