// What a coin costs in dollars. One price for all screens, asked for at most once a minute while somebody looks at it.
import { useSyncExternalStore } from 'react';
import { TimeLimit } from '../connection/timeLimit';
import { formatFigure } from '../i18n/language';
import { ageMs, clock, every } from '../platform/clock';
import { isOpenNetwork } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { fieldsOf, storedValue } from '../platform/storedValue';

export interface PriceRecord {
  usdPerVesh: number;
  /** 0 when it is not known. */
  kasPerVesh: number;
  /** When the feed said so, in milliseconds; 0 when it is not known. */
  asOf: number;
}

type Price = PriceRecord | undefined;

export const PRICE_REFRESH_MS = 60_000;
export const PRICE_FRESH_MS = 30_000;
/** A request that hangs would hold up all later ones. */
const LONGEST_WAIT_MS = 20_000;

/** Drawn again when the price changes. */
export function usePrice(): Price {
  return useSyncExternalStore(subscribePrice, cachedPrice);
}

/** Undefined without a price. */
export function formatUsd(coins: number, price: Price): string | undefined {
  if (!price || !Number.isFinite(coins)) return undefined;
  const usd = coins * price.usdPerVesh;
  if (usd > 0 && usd < 0.01) return `<${dollars(0.01, 2)}`;
  return dollars(usd, usd === 0 || usd >= 1 ? 2 : 3);
}

const dollars = (usd: number, decimals: number) =>
  `$${formatFigure(usd, { minimumFractionDigits: decimals, maximumFractionDigits: decimals })}`;

const stored = storedValue<Price>({ key: 'vesh_price_v1', read: validatePrice });

/** The last known price, however old. */
export const cachedPrice = stored.get;

export function validatePrice(value: unknown): Price {
  const { usdPerVesh, kasPerVesh, asOf } = fieldsOf(value);
  if (!isNumber(usdPerVesh) || usdPerVesh <= 0) return undefined;
  return {
    usdPerVesh,
    kasPerVesh: isNumber(kasPerVesh) && kasPerVesh >= 0 ? kasPerVesh : 0,
    asOf: isNumber(asOf) ? asOf : 0,
  };
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

const subscribers = new Set<() => void>();
let stopRefreshing: (() => void) | undefined;

/** Gives the function that ends it. */
export function subscribePrice(subscriber: () => void): () => void {
  subscribers.add(subscriber);
  if (stopRefreshing) refreshWhenStale();
  else stopRefreshing = startRefreshing();
  return () => unsubscribePrice(subscriber);
}

export function unsubscribePrice(subscriber: () => void): void {
  subscribers.delete(subscriber);
  if (subscribers.size > 0) return;
  stopRefreshing?.();
  stopRefreshing = undefined;
}

function startRefreshing(): () => void {
  const end = new AbortController();
  void every(PRICE_REFRESH_MS, refreshWhenStale, end.signal);
  document.addEventListener('visibilitychange', refreshWhenStale);
  return () => {
    end.abort();
    document.removeEventListener('visibilitychange', refreshWhenStale);
  };
}

function refreshWhenStale(): void {
  if (document.visibilityState !== 'visible' || ageMs(cachedPrice()?.asOf ?? 0) < PRICE_FRESH_MS) return;
  void refreshPrice();
}

let running: Promise<Price> | undefined;

/** Whoever asks while a request is under way gets its answer. */
export function refreshPrice(): Promise<Price> {
  running ??= fetchPrice().finally(() => (running = undefined));
  return running;
}

/** Never fails: the price stays what it was. */
export async function fetchPrice(): Promise<Price> {
  if (!settings.priceFeed || !isOpenNetwork()) return cachedPrice();
  const limit = new TimeLimit(LONGEST_WAIT_MS);
  try {
    const answer = await fetch(`${settings.priceFeed}/api/otc/price`, { cache: 'no-store', signal: limit.signal });
    if (answer.ok) keep(readAnswer(await answer.json()));
  } catch {
    // No answer, or none that can be read.
  } finally {
    limit.stop();
  }
  return cachedPrice();
}

/** The price of the moment, or else the last one paid. */
function readAnswer(answer: unknown): Price {
  const { mid, last } = fieldsOf(answer);
  const numberOf = (currency: 'usd' | 'kas') =>
    parsePriceNumber(fieldsOf(mid)[currency]) || parsePriceNumber(fieldsOf(last)[currency]);
  return validatePrice({ usdPerVesh: numberOf('usd'), kasPerVesh: numberOf('kas'), asOf: clock.now() });
}

function parsePriceNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  if (typeof value !== 'string') return Number.NaN;
  const plain = Number(value); // knows exponents
  if (!Number.isNaN(plain)) return plain;
  // Dollar signs and thousands separators say nothing.
  const digits = Number(value.replace(/[^\d.]/g, ''));
  return value.trim().startsWith('-') ? -digits : digits;
}

function keep(price: Price): void {
  if (!price) return;
  const before = cachedPrice();
  stored.set(undefined); // storage that has no room for the new price would go on showing the old one
  stored.set(price);
  if (before?.usdPerVesh === price.usdPerVesh && before.kasPerVesh === price.kasPerVesh) return;
  for (const tell of subscribers) tell();
}
