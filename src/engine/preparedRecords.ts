// A payment that the engine has drafted, as the device that signs it reads it.
import type { PreparedBundle, SubmitResult } from '../connection/serviceRecords';
import type { DraftedPayment } from './scanEngine';

export function bundleOf(session: string, draft: DraftedPayment): PreparedBundle {
  return {
    session,
    bundle_hex: draft.bundle_hex,
    disclosure: draft.disclosure,
    spend_auth: draft.spend_auth,
    ...exact('amount_sompi', draft.amount_sompi),
    ...exact('fee_sompi', draft.fee_sompi),
    ...exact('remaining_sompi', draft.remaining_sompi),
  };
}

/** Once it was sent. */
export function resultOf(txid: string, { amount_sompi, fee_sompi }: DraftedPayment): SubmitResult {
  return { txid, ...exact('amount_sompi', amount_sompi), ...exact('fee_sompi', fee_sompi) } as SubmitResult;
}

/** As a number, which may have lost its last digits, and as exact text. */
const exact = (name: string, sompi: string) => ({ [name]: Number(sompi), [`${name}_exact`]: sompi });
