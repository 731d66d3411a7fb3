// What the wallet service has prepared: read and signed alike for payments and merges.
import type { PreparedBundle } from '../connection/serviceRecords';
import { type PaymentSignatures, verifyAndSignPayment } from '../custody/signer';
import type { Network } from '../ledger/keys';

type AmountName = 'amount_sompi' | 'fee_sompi' | 'remaining_sompi';
type Amounts = { [Name in AmountName | `${AmountName}_exact`]?: number | string };

/** The exact twin wins when it holds one; the plain number may have lost its last digits. */
export function exact(answer: Amounts, name: AmountName): bigint {
  const twin = answer[`${name}_exact`];
  if (typeof twin === 'string' && /^\d+$/.test(twin.trim())) return BigInt(twin.trim());
  const plain = Number(answer[name] ?? 0);
  return Number.isFinite(plain) ? BigInt(Math.round(plain)) : -1n; // refused by the checks
}

/** What the user ordered, which the prepared payment has to be. */
export interface SigningOrder {
  seed: string;
  network: Network;
  to: string;
  amountSompi: bigint;
  maxFeeSompi: bigint;
  memo?: string | undefined;
}

export function signPrepared(prepared: PreparedBundle, { seed, to, memo = '', ...order }: SigningOrder): Promise<PaymentSignatures> {
  return verifyAndSignPayment(seed, {
    ...order,
    recipient: to.trim(),
    memo: memo.trim(),
    bundleHex: prepared.bundle_hex,
    disclosureJson: JSON.stringify(prepared.disclosure),
    spendAuthJson: JSON.stringify(prepared.spend_auth),
  });
}
