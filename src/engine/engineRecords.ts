// What passes between the scan engine and its callers. Records cross as JSON text, chain data as bytes, amounts and
// DAA scores as big integers; amounts inside records are decimal text.

/** Only notes that many blocks deep can be spent: about 10 minutes. */
export const ANCHOR_DEPTH = 600;

export interface EngineStatus {
  balance_sompi: string;
  notes: number;
  spendable_sompi: string;
  maturing_sompi: string;
  pending_in_sompi: string;
  pending_out_sompi: string;
  pending_change_sompi: string;
  /** The engine can prepare payments now. */
  spend_ready: boolean;
}

export interface IngestResult {
  /** The engine stands as close to the tip as it may: no further page for now. */
  at_margin: boolean;
}

export interface PageCursor {
  /** Hash of the page's last block. */
  last: string;
  /** Number of blocks. */
  count: number;
  /** The block that the page should follow is no longer on the chain. */
  reorged: boolean;
}

/** Figures about the spend anchor, in leaves of the note tree. */
export interface AnchorDebug {
  tree: number;
  anchor: number;
  /** What the anchor must still grow by before the youngest note can be spent. */
  unmatured_needs: number;
}

export interface EnginePayee {
  to: string;
  amount_sompi: string;
  memo?: string;
}

export interface PaymentOptions {
  /** Merge notes into one instead of paying anybody. */
  consolidate?: boolean;
  /** Keep a copy that only this wallet can read, so that the payment survives a restore and can be proved. */
  recoverable?: boolean;
}

export interface PreparedPayment {
  bundle_hex: string;
  txid: string;
  /** The notes that the payment spends, as the engine names them. */
  positions: string[];
  /** What leaves the wallet, in sompi. */
  outflow: string;
  fee: string;
  /** Notes merged. */
  merged: number;
}
