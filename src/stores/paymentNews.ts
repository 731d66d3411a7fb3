// Why a payment did not end well, when its sheet was gone by then: the app may have locked itself meanwhile.
import { useSyncExternalStore } from 'react';

interface News {
  /** Of the wallet that paid. */
  token: string;
  text: string;
}

let news: News | undefined;
const listeners = new Set<() => void>();

export function setPaymentNews(next: News | undefined): void {
  news = next;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** "" when there is nothing that this wallet's owner has yet to hear. */
export function usePaymentNews(token: string | undefined): string {
  return useSyncExternalStore(subscribe, () => (news && news.token === token ? news.text : ''));
}
