// How a payment goes whose sheet is gone: the app may have locked itself meanwhile.
import { useEffect, useRef, useSyncExternalStore } from 'react';
import type { Review, Running } from './useSending';

interface PaymentNews {
  review: Review;
  /** While it runs. */
  running?: Running;
  /** Why it did not end well. */
  failure?: string;
}

/** For the sheet that shows the payment: what it is told here, others hear once it is gone. */
export function useTellWhenGone(): (now: PaymentNews | undefined) => void {
  const latest = useRef<PaymentNews>(undefined);
  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
      if (latest.current?.running) setPaymentNews(latest.current);
    };
  }, []);
  return (now) => {
    latest.current = now;
    if (isGone.current) setPaymentNews(now);
  };
}

let news: PaymentNews | undefined;
const listeners = new Set<() => void>();

export function setPaymentNews(next: PaymentNews | undefined): void {
  news = next;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Undefined when there is nothing that the owner of the wallet `token` has yet to hear. */
export function usePaymentNews(token: string | undefined): PaymentNews | undefined {
  return useSyncExternalStore(subscribe, () => (news?.review.payer.token === token ? news : undefined));
}
