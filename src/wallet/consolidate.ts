// Merges a wallet's notes into fewer, or splits its balance into more, by payments to itself.
import type { PreparedBundle } from '../connection/serviceRecords';
import { fvkHex } from '../custody/signer';
import '../i18n/en/app-send';
import { t } from '../i18n/translate';
import { FEE_CAP_SOMPI, feeForInputs, FULL_TX_FEE_SOMPI, MAX_INPUTS_PER_TX, maxFeeForInputs } from '../ledger/fees';
import type { Network } from '../ledger/keys';
import { logError, startSpan } from '../platform/eventLog';
import type { PaymentService, SendStage } from './pipeline';
import { exact, signPrepared } from './prepared';
import { withWarmingWaits } from './warming';

export interface NoteChange {
  seed: string;
  network: Network;
  /** The wallet's own. */
  address: string;
  spendableSompi: bigint;
  /** As many as the wallet has now. */
  notes: number;
  /** As many as it is to have afterwards: more than now splits. One when left out. */
  hold?: number;
}

export interface ConsolidationOptions {
  service: PaymentService;
  onStage?: (stage: SendStage) => void;
  /** After each transaction: how many went out, and how many notes they spent. */
  onProgress?: (rounds: number, inputs: number) => void;
  maxRounds?: number;
}

export interface ConsolidationResult {
  /** Of the first transaction. */
  txid: string;
  txids: string[];
  rounds: number;
  /** Notes spent in all. */
  inputs: number;
  amount_sompi: number;
  fee_sompi: number;
  /** Another run would go on with it. */
  more: boolean;
  /** Why a later transaction failed. The earlier ones went out. */
  stoppedBecause?: string;
}

export const MAX_CONSOLIDATION_ROUNDS = 12;

/** Fewest notes that a merge spends. */
const MIN_MERGE_INPUTS = 3;

export async function consolidateNotes(change: NoteChange, options: ConsolidationOptions): Promise<ConsolidationResult> {
  const span = startSpan('send', 'consolidate', { kind: 'noncustodial' });
  try {
    const result = await new Consolidation(change, options).run();
    const { rounds, inputs, txids } = result;
    span.end({ rounds, inputs, tx_count: txids.length });
    return result;
  } catch (error) {
    logError('send', 'consolidate_error', error, { kind: 'noncustodial' });
    throw error;
  }
}

interface Pass {
  prepared: PreparedBundle;
  amount: bigint;
  fee: bigint;
  rest: bigint;
}

class Consolidation {
  readonly #change: NoteChange;
  readonly #service: PaymentService;
  readonly #report: (stage: SendStage) => void;
  readonly #options: ConsolidationOptions;
  readonly #splits: boolean;
  /** What the fee may take. */
  readonly #reserve: bigint;
  /** As many transactions are wanted. */
  #target: number;
  #viewKey = '';
  #budget: bigint;
  readonly #txids: string[] = [];
  #inputs = 0;
  #amount = 0n;
  #fee = 0n;

  constructor(change: NoteChange, options: ConsolidationOptions) {
    const { spendableSompi, notes, hold = 1 } = change;
    this.#change = change;
    this.#options = options;
    this.#service = options.service;
    this.#report = options.onStage ?? (() => {});
    this.#splits = hold > notes && notes > 0;
    this.#reserve = BigInt(feeForInputs(Math.min(notes || MAX_INPUTS_PER_TX, MAX_INPUTS_PER_TX)));
    this.#target = this.#splits ? Math.max(2, hold) : Math.max(1, Math.min(hold, Math.floor(notes / MIN_MERGE_INPUTS)));
    this.#budget = spendableSompi;
  }

  async run(): Promise<ConsolidationResult> {
    if (this.#budget <= BigInt(FULL_TX_FEE_SOMPI)) throw new Error(t('noncustodial.notEnoughToConsolidate'));
    this.#viewKey = await fvkHex(this.#change.seed);
    const most = Math.max(1, this.#options.maxRounds ?? MAX_CONSOLIDATION_ROUNDS);
    let goesOn = true;
    try {
      while (goesOn && this.#txids.length < most) goesOn = await this.#pass();
    } catch (error) {
      if (this.#txids.length === 0) throw error;
      return this.#result(true, error instanceof Error ? error.message : String(error));
    }
    return this.#result(goesOn);
  }

  /** One transaction. True while there is more to do. */
  async #pass(): Promise<boolean> {
    const request = this.#budget - this.#reserve;
    if (request <= 0n) return false;
    this.#report('proving');
    const pass = await this.#prepare(request);
    const problem = this.#problemWith(pass);
    if (problem && this.#txids.length > 0) return false;
    if (problem) throw new Error(problem);

    this.#report('signing');
    const { seed, network, address } = this.#change;
    const { prepared, amount, fee, rest } = pass;
    const signatures = await signPrepared(prepared, { seed, network, to: address, amountSompi: amount, maxFeeSompi: BigInt(FEE_CAP_SOMPI) });
    this.#report('broadcasting');
    const { txid } = await this.#service.submit(prepared.session, signatures);

    this.#txids.push(txid);
    this.#inputs += prepared.spend_auth.length;
    this.#amount += amount;
    this.#fee += fee;
    this.#options.onProgress?.(this.#txids.length, this.#inputs);
    if (this.#splits && this.#txids.length >= this.#target - 1) return false;
    this.#budget = this.#target > 1 ? this.#budget - amount - fee : rest;
    return this.#budget > this.#reserve;
  }

  async #prepare(request: bigint): Promise<Pass> {
    const wanted = BigInt(Math.max(1, this.#target - this.#txids.length));
    const each = request / wanted;
    const share = each < 2n * this.#reserve ? request : each;
    const reports = { onWarming: () => this.#report('warming'), onWarmDone: () => this.#report('proving') };
    const prepared = await withWarmingWaits(() => this.#order(share), () => this.#service.status(), reports);
    if (this.#splits || share === request || prepared.spend_auth.length >= MIN_MERGE_INPUTS) return passOf(prepared);
    // So small a share merges nothing.
    this.#target = 1;
    return passOf(await this.#order(request));
  }

  #order(amountSompi: bigint): Promise<PreparedBundle> {
    return this.#service.prepare({ fvkHex: this.#viewKey, to: this.#change.address, amountSompi, multi: true });
  }

  #problemWith({ prepared, amount, fee }: Pass): string | undefined {
    const spends = prepared.spend_auth.length;
    const isSafe = amount > 0n && fee >= 0n && fee <= BigInt(maxFeeForInputs(spends || MAX_INPUTS_PER_TX));
    if (!isSafe) return t('noncustodial.unsafeConsolidation');
    if (this.#splits) return spends > 0 ? undefined : t('noncustodial.noSpendableToSplit');
    return spends >= MIN_MERGE_INPUTS ? undefined : t('noncustodial.fewerThanThree');
  }

  #result(more: boolean, stoppedBecause?: string): ConsolidationResult {
    const txids = this.#txids;
    return {
      txid: txids[0] ?? '',
      txids,
      rounds: txids.length,
      inputs: this.#inputs,
      amount_sompi: Number(this.#amount),
      fee_sompi: Number(this.#fee),
      more,
      ...(stoppedBecause !== undefined && { stoppedBecause }),
    };
  }
}

const passOf = (prepared: PreparedBundle): Pass => ({
  prepared,
  amount: exact(prepared, 'amount_sompi'),
  fee: exact(prepared, 'fee_sompi'),
  rest: exact(prepared, 'remaining_sompi'),
});
