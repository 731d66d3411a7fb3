// What the wallet service answers is checked here, before anything uses it.
import type { Network } from '../ledger/keys';
import { fieldsOf, listOf } from '../platform/storedValue';
import type {
  HistoryPage,
  HistoryRow,
  PaymentProof,
  PreparedBundle,
  ProofVerdict,
  SubmitResult,
  WalletStatus,
} from './serviceRecords';
import { invalidResponse } from './walletdErrors';

const COINS = ['balance_tv', 'spendable_tv', 'maturing_tv', 'pending_in_tv', 'pending_out_tv', 'pending_change_tv'] as const;
const COUNTS = ['note_count', 'scanned_blocks', 'chain_len', 'daa_score'] as const;

type Details<Answer> = { readonly [Name in keyof Answer]?: 'string' | 'number' | 'boolean' };

const STATUS_DETAILS: Details<WalletStatus> = {
  address: 'string',
  network: 'string',
  error: 'string',
  loading_reason: 'string',
  history_from_daa: 'number',
  download_pct: 'number',
  maturing_eta_secs: 'number',
  warming_pct: 'number',
  warming_eta_secs: 'number',
  warming_done_leaves: 'number',
  warming_total_leaves: 'number',
};
const ROW_DETAILS: Details<HistoryRow> = { recipient: 'string', memo: 'string', confs: 'number' };
const KINDS: readonly unknown[] = ['sent', 'received', 'coinbase'] satisfies HistoryRow['kind'][];
const VERDICT_DETAILS: Details<ProofVerdict> = {
  valid: 'boolean',
  amountVesh: 'number',
  recipient: 'string',
  confirmations: 'number',
  memo: 'string',
  reason: 'string',
};

export function validateStatus(status: WalletStatus): WalletStatus {
  const fine =
    COINS.every((name) => isAbsent(status[name]) || isAmount(Number.parseFloat(String(status[name])))) &&
    COUNTS.every((name) => isAbsent(status[name]) || isAmount(status[name]));
  return fine ? withoutNonsense(status, STATUS_DETAILS) : refuse();
}

export function statusNetwork(status: Pick<WalletStatus, 'network'> | undefined): Network {
  return status?.network === 'testnet' ? 'testnet' : 'mainnet';
}

export function validatePrepared(prepared: PreparedBundle): PreparedBundle {
  const { session, bundle_hex, spend_auth, remaining_sompi, remaining_sompi_exact } = prepared;
  const nothingRemains = isAbsent(remaining_sompi) && isAbsent(remaining_sompi_exact);
  const fine =
    isText(session) &&
    isText(bundle_hex) &&
    Array.isArray(spend_auth) &&
    isExactOr(prepared.amount_sompi, prepared.amount_sompi_exact) &&
    isExactOr(prepared.fee_sompi, prepared.fee_sompi_exact) &&
    (nothingRemains || isExactOr(remaining_sompi, remaining_sompi_exact));
  return fine ? prepared : refuse();
}

/** An answer that fails here may still mean that the payment went out. */
export function validateSubmit(result: SubmitResult): SubmitResult {
  const fine = isText(result.txid) && isAmount(result.amount_sompi) && isAmount(result.fee_sompi);
  return fine ? result : refuse();
}

/** Rows that can't be shown are left out. */
export function validateHistory(page: HistoryPage): HistoryPage {
  const isPayment = (row: unknown) => isId(fieldsOf(row).txid) && Number.isFinite(fieldsOf(row).amountVesh);
  const isRow = (row: unknown): row is HistoryRow => isPayment(row) && KINDS.includes(fieldsOf(row).kind);
  const rows = listOf(page.rows).filter(isRow);
  return {
    ...page,
    rows: rows.map((row) => withoutNonsense(row, ROW_DETAILS)),
    pendingOutgoing: (listOf(page.pendingOutgoing) as HistoryPage['pendingOutgoing']).filter(isPayment),
  };
}

export const validateVerdict = (verdict: ProofVerdict) => withoutNonsense(verdict, VERDICT_DETAILS);

export function validateProofs(answer: { proofs: PaymentProof[] }): { proofs: PaymentProof[] } {
  const isProof = ({ txid, amountVesh, value, recipientAddress, recipient }: PaymentProof) =>
    isText(txid) && isText(recipientAddress ?? recipient) && isAmount(amountVesh ?? Number(value));
  return Array.isArray(answer.proofs) && answer.proofs.every(isProof) ? answer : refuse();
}

/** One detail of another kind, such as null for what there is none of, must not take the whole screen with it. */
function withoutNonsense<Answer extends object>(answer: Answer, details: Details<Answer>): Answer {
  const kinds = new Map<string, unknown>(Object.entries(details));
  const isFine = ([name, value]: [string, unknown]) => !kinds.has(name) || typeof value === kinds.get(name);
  const members = Object.entries(answer);
  return members.every(isFine) ? answer : (Object.fromEntries(members.filter(isFine)) as Answer);
}

const isAbsent = (value: unknown) => value === undefined || value === null;
const isText = (value: unknown) => typeof value === 'string' && value !== '';
/** Becomes part of links, which not every text can. */
const isId = (value: unknown) => typeof value === 'string' && /^\w+$/.test(value);
const isAmount = (value: unknown) => typeof value === 'number' && Number.isFinite(value) && value >= 0;
/** The exact twin wins when it holds one. */
const isExactOr = (value: unknown, twin: unknown) => (typeof twin === 'string' && /^\d+$/.test(twin.trim())) || isAmount(value);

function refuse(): never {
  throw invalidResponse(200);
}
