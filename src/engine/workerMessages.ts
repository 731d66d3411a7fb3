// What the page and its sync worker say to each other.
import type { EnginePayee } from './engineRecords';

export type ToWorker =
  | StartMessage
  | { type: 'stop' }
  | ({ type: 'prepare'; id: 0 } & PaymentRequest)
  | ({ type: 'send'; id: number; payees?: EnginePayee[]; consolidate?: true } & PaymentRequest)
  | { type: 'history'; id: number; limit: number; offset: number };

export type FromWorker =
  | { type: 'status'; status: SyncStatus }
  | { type: 'diag'; ev: string; fields: Record<string, unknown> }
  | { type: 'receipt'; adopted: boolean }
  | { type: 'sent'; id: number; result: BrowserSendResult }
  | { type: 'history'; id: number; json: string };

export interface StartMessage {
  type: 'start';
  /** Names the wallet's checkpoint. */
  id: string;
  fvkHex: string;
  /** DAA score, 0 when unknown. */
  birthday: number;
  /** Addresses of the chain-file mirrors, in the order to try them. */
  files: string[];
  gateway: string;
  /** The wallet service's scan, to be taken over. */
  receipt?: { hex: string; lowBlock: string; scannedDaa: number };
}

export interface PaymentRequest {
  /** The account's spending key. It never leaves the device. */
  skHex: string;
  to: string;
  amountSompi: string;
  memo: string;
  /** False for a private send. */
  recoverable: boolean;
}

export type BrowserSendResult = { txid: string; feeSompi: string; merged: number } | { error: string };

export interface SyncStatus {
  phase: 'starting' | 'files' | 'tip' | 'synced' | 'error';
  /** DAA scores. */
  scanned: number;
  tip: number;
  birthday: number;
  balanceSompi: string;
  notes: number;
  spendableSompi?: string;
  maturingSompi?: string;
  pendingInSompi?: string;
  pendingOutSompi?: string;
  pendingChangeSompi?: string;
  spendReady?: boolean;
  /** Whether the wallet's note tree equals the node's; null until the node has answered. */
  verified: boolean | null;
  /** Bytes of the chain file that is being downloaded. */
  downloadDone?: number;
  downloadTotal?: number;
  anchorKnown?: true;
  maturingEtaSecs?: number;
  error?: string;
}
