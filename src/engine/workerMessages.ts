// What the page and its sync worker say to each other. One worker serves one wallet for its whole life; to stop it, the
// page terminates it. The worker never gets a spending key.
import type { HistoryPage, PreparedBundle, SubmitResult } from '../connection/serviceRecords';
import type { EnginePayee } from './engineRecords';

export type ToWorker = StartMessage | { [Name in keyof Requests]: { type: Name; id: number } & Requests[Name]['asked'] }[keyof Requests];

export type FromWorker =
  | { type: 'status'; status: SyncStatus }
  /** For the log. */
  | { type: 'diag'; ev: string; fields: Record<string, unknown> }
  /** Whether the scan receipt was taken over. It is not wanted any more. */
  | { type: 'receipt'; adopted: boolean }
  | Reply;

/** The first message to a worker. */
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
  /** Public key of the network, in hexadecimal. */
  networkKey: string;
  /** The wallet service's scan, to be taken over. */
  receipt?: { hex: string; lowBlock: string; scannedDaa: number };
}

/** What the page asks, with an id of its choice that the reply repeats. Each gets exactly one reply. */
export interface Requests {
  prepare: { asked: { order: PaymentOrder }; answer: PreparedBundle };
  /** Proves a prepared payment with the owner's signature, and posts it. */
  submit: { asked: { session: string; signature: string }; answer: SubmitResult };
  /** `newest`: after the newest blocks and waiting payments were taken in. */
  history: { asked: { limit: number; offset: number; newest?: boolean }; answer: HistoryPage };
}

export interface PaymentOrder {
  /** One transaction pays them all. */
  payees: EnginePayee[];
  /** False for a private send. */
  recoverable: boolean;
  /** Pay what one transaction can hold, and leave the rest to further ones. */
  partial?: boolean;
  /** Positions of notes: the payment spends at least one of them, where it can. */
  oneOf?: string[];
}

export type Reply = { type: 'reply'; id: number } & (
  | { answer: Requests[keyof Requests]['answer'] }
  /** `unknown`: of a payment that may have gone out. Without it, this attempt has sent nothing. */
  | { error: string; unknown?: true }
);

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
  /** The gateway takes long to answer; perhaps it never will. */
  isSlow?: true;
  /** The browser doesn't keep the scan: the next start begins anew. */
  unsaved?: true;
  /** In the phase "error"; the worker tries again by itself. */
  trouble?: SyncTrouble;
  /** What exactly went wrong, in English. */
  error?: string;
}

export type SyncTrouble =
  /** The gateway doesn't answer, or not with what was asked. */
  | 'gateway'
  /** No mirror gives the chain files that the network has signed. */
  | 'files'
  /** Scanned twice, the chain's tree differs from what the gateway says: it can't be trusted. Nothing can be paid. */
  | 'untrusted'
  /** Anything else. */
  | 'engine';
