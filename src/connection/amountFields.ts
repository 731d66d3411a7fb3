import type { WalletStatus } from './serviceRecords';

const SOMPI_DIGITS = 8;
const NAMES = ['balance', 'spendable', 'maturing', 'pending_in', 'pending_out', 'pending_change'] as const;

/** Every amount of a status, once as sompi and once as whole coins with all their decimals. */
export function amountFields(status: Record<`${(typeof NAMES)[number]}_sompi`, string>): WalletStatus {
  const fields = NAMES.map((name) => {
    const sompi = status[`${name}_sompi`];
    const digits = sompi.padStart(SOMPI_DIGITS + 1, '0');
    return { [`${name}_sompi`]: sompi, [`${name}_tv`]: `${digits.slice(0, -SOMPI_DIGITS)}.${digits.slice(-SOMPI_DIGITS)}` };
  });
  return Object.assign({}, ...fields) as WalletStatus;
}
