// Merges a wallet's notes into fewer, or splits its balance into more, by payments to itself.
import type { Network } from '../ledger/keys';
import type { PaymentService, SendStage } from './pipeline';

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

export async function consolidateNotes(_change: NoteChange, _options: ConsolidationOptions): Promise<ConsolidationResult> {
  throw new Error('to come');
}
