// Tokens that this device has made, and behind which no wallet stands yet. A service that knows of one all the same makes
// it up, and would have the newcomer paid at an address of its own.
import { listOf, storedValue } from '../platform/storedValue';

const KEPT = 20;

const unused = storedValue<readonly string[]>({
  key: 'wallets_unused_v1',
  read: (stored) => listOf(stored).filter((token) => typeof token === 'string'),
});

export const isUnusedToken = (token = '') => unused.get().includes(token);

export function noteUnusedToken(token: string): void {
  unused.set([...unused.get(), token].slice(-KEPT));
}

/** A key is stored for it, or the wallet was made elsewhere. */
export function noteUsedTokens(tokens: readonly string[]): void {
  const left = unused.get().filter((token) => !tokens.includes(token));
  if (left.length < unused.get().length) unused.set(left.length > 0 ? left : undefined);
}
