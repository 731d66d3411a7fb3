// The last balance that was certain, to show while no fresh status is there. Amounts are whole coins.
import { walletKey } from '../connection/walletTokens';
import { fieldsOf, storedValue } from '../platform/storedValue';

export interface LastKnownBalance {
  balanceTv: number;
  spendableTv: number;
  maturingTv: number;
  noteCount: number;
  /** Milliseconds. */
  ts: number;
}

const lastKnown = storedValue<LastKnownBalance | undefined>({
  key: () => walletKey('last_known_'),
  read(stored) {
    const { balanceTv, spendableTv, maturingTv, noteCount, ts } = fieldsOf(stored);
    if (typeof balanceTv !== 'number') return undefined;
    const number = (value: unknown) => (typeof value === 'number' ? value : 0);
    return {
      balanceTv,
      spendableTv: number(spendableTv),
      maturingTv: number(maturingTv),
      noteCount: number(noteCount),
      ts: number(ts),
    };
  },
});

export const loadLastKnown = lastKnown.get;

export function saveLastKnown(balance: LastKnownBalance): void {
  lastKnown.set(balance);
}
