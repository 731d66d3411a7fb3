import { useEffect, useRef } from 'react';
import type { Review } from '../../wallet/paymentUnderWay';
import { prepareAhead } from '../../wallet/payments';
import { type AheadPrepare, aheadMatches } from '../../wallet/pipeline';

/** Has what is reviewed prepared while the user reads. Gives the function that takes the result, once. */
export function useAhead(review: Review | undefined): () => AheadPrepare | undefined {
  const ahead = useRef<AheadPrepare>(undefined);
  useEffect(() => {
    if (!review || aheadMatches(ahead.current, review.order)) return undefined;
    const closed = new AbortController();
    void prepareAhead(review.order, review.payer, closed.signal).then((prepared) => {
      if (prepared) ahead.current = prepared;
    });
    return () => closed.abort();
  }, [review]);
  return () => {
    const taken = ahead.current;
    ahead.current = undefined;
    return taken;
  };
}
