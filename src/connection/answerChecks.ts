// What the wallet service answers is checked here, before anything uses it.
import type { Network } from '../ledger/keys';
import { fieldsOf, listOf } from '../platform/storedValue';
import type { HistoryPage, HistoryRow, PaymentProof, PreparedBundle, SubmitResult, WalletStatus } from './serviceRecords';
import { invalidResponse } from './walletdErrors';

const COINS = ['balance_tv', 'spendable_tv', 'maturing_tv', 'pending_in_tv', 'pending_out_tv', 'pending_change_tv'] as const;
const COUNTS = ['note_count', 'scanned_blocks', 'chain_len', 'daa_score'] as const;

export function validateStatus(status: WalletStatus): WalletStatus {
  const fine =
    COINS.every((name) => isAbsent(status[name]) || isAmount(Number.parseFloat(String(status[name])))) &&
    COUNTS.every((name) => isAbsent(status[name]) || isAmount(status[name]));
  return fine ? status : refuse();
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
  const rows = listOf(page.rows).filter((row): row is HistoryRow => Number.isFinite(fieldsOf(row)['amountVesh']));
  return { ...page, rows, pendingOutgoing: Array.isArray(page.pendingOutgoing) ? page.pendingOutgoing : [] };
}

export function validateProofs(answer: { proofs: PaymentProof[] }): { proofs: PaymentProof[] } {
  const isProof = ({ txid, amountVesh, value, recipientAddress, recipient }: PaymentProof) =>
    isText(txid) && isText(recipientAddress ?? recipient) && isAmount(amountVesh ?? Number(value));
  return Array.isArray(answer.proofs) && answer.proofs.every(isProof) ? answer : refuse();
}

const isAbsent = (value: unknown) => value === undefined || value === null;
const isText = (value: unknown) => typeof value === 'string' && value !== '';
const isAmount = (value: unknown) => typeof value === 'number' && Number.isFinite(value) && value >= 0;
/** The exact twin wins when it holds one. */
const isExactOr = (value: unknown, twin: unknown) => (typeof twin === 'string' && /^\d+$/.test(twin.trim())) || isAmount(value);

function refuse(): never {
  throw invalidResponse(200);
}
