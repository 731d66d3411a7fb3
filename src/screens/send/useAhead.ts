import { useEffect, useRef, useState } from 'react';
import { serviceInUse } from '../../connection/serviceInUse';
import { clock } from '../../platform/clock';
import { sendKeyOf } from '../../stores/unknownSubmits';
import type { Review } from '../../wallet/paymentUnderWay';
import { prepareAhead } from '../../wallet/payments';
import { type AheadPrepare, aheadMatches } from '../../wallet/pipeline';

type Ordered = Pick<Review, 'order' | 'payer'>;

/**
 * Has a payment prepared while the user reads. Gives the function that takes the result, once. `onAnswer` is told the
 * payment's key, and why it was not prepared.
 */
export function useAhead(payment: Ordered | undefined, onAnswer: (key: string, refusal?: unknown) => void): () => AheadPrepare | undefined {
  const ahead = useRef<AheadPrepare>(undefined);
  const tell = useRef(onAnswer);
  useEffect(() => void (tell.current = onAnswer));
  useEffect(() => {
    if (!payment) return undefined;
    const closed = new AbortController();
    const known = aheadMatches(ahead.current, payment.order) ? ahead.current : undefined;
    void Promise.resolve(known ?? prepareAhead(payment.order, payment.payer, closed.signal)).then((prepared) => {
      if (!prepared) return;
      ahead.current = prepared;
      const { key, promise } = prepared;
      promise.then(
        () => closed.signal.aborted || tell.current(key),
        (refusal: unknown) => {
          if (ahead.current === prepared) ahead.current = undefined; // asked anew next time
          if (!closed.signal.aborted) tell.current(key, refusal);
        },
      );
    });
    return () => closed.abort();
  }, [payment]);
  return () => {
    const taken = ahead.current;
    ahead.current = undefined;
    return taken;
  };
}

const TYPED_MS = 800;

/** What has stood in the form for a moment. A wallet service would prepare in vain; this browser's wallet may begin. */
export function useTyped(payment: Ordered | undefined): Ordered | undefined {
  const [typed, setTyped] = useState<Ordered>();
  const keyOf = (one: Ordered | undefined) => one && `${one.payer.token}|${sendKeyOf(one.order)}`;
  const key = keyOf(payment);
  const newest = useRef(payment);
  useEffect(() => void (newest.current = payment));
  useEffect(() => {
    if (!key || serviceInUse() !== 'browser') return undefined;
    const changed = new AbortController();
    void clock.sleep(TYPED_MS, changed.signal).then(() => changed.signal.aborted || setTyped(newest.current));
    return () => changed.abort();
  }, [key]);
  return keyOf(typed) === key ? typed : undefined;
}
