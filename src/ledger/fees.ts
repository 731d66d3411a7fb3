// What a payment costs: a formula over the number of notes it spends. The network refuses lower fees.

/** Most notes that one payment spends. */
export const MAX_INPUTS_PER_TX = 38;
/** Most transactions in which one payment goes out. */
export const MAX_SEND_PARTS = 24;
/** Most people that one payment pays. */
export const MAX_PAYEES_PER_TX = 254;
export const MIN_FEE_SOMPI = 3_000_000;

export function estimateFeeSompi(notes: number): number {
  return 200 * (2_965 + 3_156 * Math.max(notes, 2));
}

export function feeForInputs(notes: number): number {
  return Math.max(MIN_FEE_SOMPI, estimateFeeSompi(notes));
}

/** The most that a merge of so many notes may cost. */
export function maxFeeForInputs(notes: number): number {
  return 2 * estimateFeeSompi(notes);
}

/** No payment may cost more, unless the user has set a higher fee. */
export const FEE_CAP_SOMPI = maxFeeForInputs(MAX_INPUTS_PER_TX);
export const FULL_TX_FEE_SOMPI = feeForInputs(MAX_INPUTS_PER_TX);
