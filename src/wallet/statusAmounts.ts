// The amounts of a wallet status, in whole coins.
import type { Amount, WalletStatus } from '../connection/serviceRecords';
import { loadLastKnown } from '../stores/lastKnown';

type Status = WalletStatus | undefined;

const coins = (amount: Amount | undefined) => Number(amount || 0);

export const spendableCoins = (status: Status) => coins(status?.spendable_tv ?? status?.balance_tv);
/** None when the service gives no whole number. */
export function spendableSompi(status: Status): bigint {
  const text = String(status?.spendable_sompi ?? '');
  return /^\d+$/.test(text) ? BigInt(text) : 0n;
}

export const maturingCoins = (status: Status) => coins(status?.maturing_tv);
export const pendingInCoins = (status: Status) => coins(status?.pending_in_tv);
export const pendingOutCoins = (status: Status) => coins(status?.pending_out_tv);
export const pendingChangeCoins = (status: Status) => coins(status?.pending_change_tv);

export function balanceCoinsOrLastKnown(status: Status): number {
  const balance = coins(status?.balance_tv);
  return balance > 0 ? balance : (loadLastKnown()?.balanceTv ?? 0);
}
