import { normalizeAmountInput, trimTrailingZeros } from '../../ledger/amounts';

/** As typed. */
export interface PaymentRequest {
  amount: string;
  memo: string;
}

/** Whole coins; "" for what is no amount. */
export function requestedAmount({ amount }: PaymentRequest): string {
  return trimTrailingZeros(normalizeAmountInput(amount));
}

/** `parsePaymentUri` reads it in the payer's wallet. */
export function paymentLink(address: string, request: PaymentRequest): string {
  const [amount, memo] = [requestedAmount(request), request.memo.trim()];
  const asked = new URLSearchParams({ ...(amount && { amount }), ...(memo && { memo }) }).toString();
  return asked ? `${address}?${asked}` : address;
}
