// What the wallet service answers. Amounts cross the wire as whole coins (`_tv`) and as sompi, the latter with an
// exact decimal twin (`_exact`) that wins when it is there.

/** The answer of GET /api/status for one wallet. The service may leave out any member. */
export interface WalletStatus {
  has_wallet?: boolean;
  address?: string | null;
  network?: string;
  /** DAA score from which the wallet is scanned. */
  birthday?: number;
  synced?: boolean;
  spend_ready?: boolean;

  loading?: boolean;
  loading_reason?: string | null;
  warming?: boolean;
  warming_pct?: number;
  warming_eta_secs?: number;
  warming_done_leaves?: number;
  warming_total_leaves?: number;
  node_connected?: boolean;
  engine_syncing?: boolean;
  download_pct?: number | null;

  /** DAA scores: scanned up to, the chain's tip as the service sees it, and the service's own. */
  scanned_blocks?: number;
  chain_len?: number;
  daa_score?: number;
  blocks_behind?: number;

  balance_tv?: Amount;
  spendable_tv?: Amount;
  maturing_tv?: Amount;
  pending_in_tv?: Amount;
  pending_out_tv?: Amount;
  pending_change_tv?: Amount;
  balance_sompi?: Amount;
  spendable_sompi?: Amount;
  maturing_sompi?: Amount;
  pending_in_sompi?: Amount;
  pending_out_sompi?: Amount;
  pending_change_sompi?: Amount;
  maturing_eta_secs?: number | null;
  note_count?: number;

  missing_history?: boolean;
  history_from_daa?: number;
  watch_only?: boolean;
  private_sends?: boolean;
  error?: string | null;
  /** Only the wallet in this browser says this. */
  trouble?: BrowserTrouble;
  updated_unix?: number;
  chain_files?: ChainFileUse;
}

export type BrowserTrouble =
  /** The gateway does not answer, or not with what was asked. */
  | 'gateway'
  /** The gateway takes long to answer. */
  | 'slow'
  /** No host gives the chain files that the network has signed. */
  | 'files'
  /** The gateway contradicts the chain: nothing can be paid. */
  | 'untrusted'
  /** The browser does not keep what was read. */
  | 'unsaved'
  | 'engine';

/** Decimal text, or a number. */
export type Amount = string | number;

export interface ChainFileUse {
  /** A check failed, and the node is read instead. */
  disabled?: boolean;
  source?: string;
  pages_served?: number;
  segments_loaded?: number;
  downloaded_mb?: number;
  refetched_segments?: number;
}

/** The answer of POST /api/wallet/prepare: what the device checks and signs. */
export interface PreparedBundle {
  session: string;
  bundle_hex: string;
  spend_auth: unknown[];
  disclosure: unknown;
  amount_sompi?: number;
  amount_sompi_exact?: string;
  fee_sompi?: number;
  fee_sompi_exact?: string;
  /** Left to send in further payments, when the request allowed that. */
  remaining_sompi?: number;
  remaining_sompi_exact?: string;
  fast_path?: unknown;
}

/** The answer of POST /api/wallet/submit. */
export interface SubmitResult {
  txid: string;
  amount_sompi: number;
  amount_sompi_exact?: string;
  fee_sompi: number;
  fee_sompi_exact?: string;
}

/** In the refusal of a payment whose request id was sent before. */
export type AlreadySent = Pick<SubmitResult, 'txid'> & Partial<SubmitResult>;

export interface HistoryPage {
  rows: HistoryRow[];
  /** Rows there are in all. */
  total?: number;
  /** Sends that are not among the rows yet. */
  pendingOutgoing: { txid: string; amountVesh: number }[];
  /** Only the wallet in this browser says this. */
  recoverableHistory?: boolean;
}

export interface HistoryRow {
  txid: string;
  kind: 'sent' | 'received' | 'coinbase';
  daaScore: number;
  /** Milliseconds. */
  timestamp: number;
  amountVesh: number;
  amountSompi: Amount;
  feeSompi: Amount;
  recipient?: string;
  memo?: string;
  confs?: number;
  /** Of the wallet in this browser: taken from a wallet service's scan, and not read from the chain. */
  fromService?: boolean;
}

/** What a payer shows to prove that one address was paid. Without a memo the payment had none, or the payer keeps it. */
export interface PaymentProof {
  txid: string;
  /** Whole coins. Some services say only `value`, in sompi, and `recipient`. */
  amountVesh?: number;
  value?: Amount;
  recipientAddress?: string;
  recipient?: string;
  memo?: string;
  /** What the service needs to check it. */
  [field: string]: unknown;
}

export interface ProofVerdict {
  valid: boolean;
  amountVesh?: number;
  recipient?: string;
  confirmations?: number;
  memo?: string;
  reason?: string;
}

/** A scan by the wallet service that the engine in this browser may take over. */
export interface ScanReceipt {
  receipt: string;
  scannedDaa: number;
  lowBlock?: string;
}
