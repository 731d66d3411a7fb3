import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { setLanguage } from '../i18n/language';
import { replaceClock } from '../platform/clock';
import { settings } from '../platform/settings';
import { TestClock } from '../platform/testClock';
import { cachedPrice, fetchPrice, formatUsd, type PriceRecord, subscribePrice, usePrice } from './price';

/** A price feed in memory. */
const feed = { answer: {} as unknown, status: 200, requests: [] as string[] };

async function answerRequest(url: string): Promise<Response> {
  feed.requests.push(url);
  return new Response(typeof feed.answer === 'string' ? feed.answer : JSON.stringify(feed.answer), { status: feed.status });
}

let time: TestClock;
beforeEach(() => {
  time = new TestClock();
  settings.priceFeed = 'https://prices.example';
  Object.assign(feed, { answer: { mid: { usd: 2, kas: 30 } }, status: 200, requests: [] });
  vi.stubGlobal('fetch', answerRequest);
});
afterEach(() => {
  settings.priceFeed = '';
  replaceClock();
});

const known: PriceRecord = { usdPerVesh: 1.5, kasPerVesh: 0, asOf: 1 };
const keepKnown = () => localStorage.setItem('vesh_price_v1', JSON.stringify(known));

test('all screens share one feed, asked once a minute while somebody looks', async () => {
  const Value = () => formatUsd(3, usePrice()) ?? 'no price';
  const look = (visibility: DocumentVisibilityState) => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const { host, rerender } = await renderPage(
    <>
      <Value />, <Value />
    </>,
  );
  await happen(() => time.pass(0));
  expect([host.textContent, feed.requests]).toEqual(['$6.00, $6.00', ['https://prices.example/api/otc/price']]);

  feed.answer = { mid: { usd: 500 } };
  await happen(() => time.pass(60_000));
  expect([host.textContent, feed.requests.length]).toEqual(['$1,500.00, $1,500.00', 2]);

  look('hidden');
  await happen(() => time.pass(120_000));
  expect(feed.requests).toHaveLength(2);
  await happen(() => look('visible'));
  expect(feed.requests).toHaveLength(3);
  look('visible');
  expect(feed.requests).toHaveLength(3); // the price is fresh

  await rerender(<></>);
  await time.pass(120_000);
  look('visible');
  expect(feed.requests).toHaveLength(3);
});

test('the same price again is fresh, and no news', async () => {
  const heard = vi.fn<() => void>();
  await fetchPrice();
  const stop = subscribePrice(heard);
  await time.pass(40_000);
  await fetchPrice();
  expect(cachedPrice()).toEqual({ usdPerVesh: 2, kasPerVesh: 30, asOf: time.now() });
  expect(heard).not.toHaveBeenCalled();
  feed.answer = { mid: { usd: 2, kas: 31 } };
  await fetchPrice();
  expect(heard).toHaveBeenCalledTimes(1);
  stop();
});

test('a feed that hangs is asked again', async () => {
  const hang = (_: string, { signal }: RequestInit) =>
    new Promise((_resolve, reject) => signal!.addEventListener('abort', () => reject(new Error('Aborted.'))));
  vi.stubGlobal('fetch', hang);
  const stop = subscribePrice(() => {});
  await time.pass(30_000);
  vi.stubGlobal('fetch', answerRequest);
  await time.pass(30_000);
  expect(cachedPrice()).toMatchObject({ usdPerVesh: 2 });
  stop();
});

describe('an answer', () => {
  test.for<[unknown, number, number]>([
    [{ mid: { usd: '$1,234.50', kas: '12' }, last: { usd: 5, kas: 5 } }, 1_234.5, 12],
    [{ mid: { usd: '0', kas: null }, last: { usd: 5, kas: 5 } }, 5, 5],
    [{ last: { usd: '5e-7' } }, 0.000_000_5, 0],
    [{ mid: { usd: 1, kas: -3 } }, 1, 0],
  ])('%o says %d dollars and %d KAS', async ([answer, usdPerVesh, kasPerVesh]) => {
    feed.answer = answer;
    expect(await fetchPrice()).toEqual({ usdPerVesh, kasPerVesh, asOf: time.now() });
  });

  test.for<[unknown, number]>([
    [{ mid: { usd: -2 }, last: { usd: '-$3' } }, 200],
    [{ mid: { usd: 'soon' } }, 200],
    [null, 200],
    ['<html>', 200],
    [{ mid: { usd: 2 } }, 503],
  ])('%o with status %d leaves the price as it was', async ([answer, status]) => {
    keepKnown();
    Object.assign(feed, { answer, status });
    expect(await fetchPrice()).toEqual(known);
  });
});

test('storage without room for another price does not hold on to the old one', async () => {
  keepKnown();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  expect(await fetchPrice()).toMatchObject({ usdPerVesh: 2 });
});

test('outside the open network nobody is asked, and the last price still shows', async () => {
  keepKnown();
  localStorage.setItem('wallet_embedded_tor', '1');
  expect(await fetchPrice()).toEqual(known);
  expect(feed.requests).toEqual([]);
});

test.for([
  [0, '$0.00'],
  [0.004, '<$0.01'],
  [0.3, '$0.600'],
  [617.28, '$1,234.56'],
  [Number.NaN, undefined],
] as const)('%d coins at 2 dollars are %s', ([coins, text]) => {
  expect(formatUsd(coins, { usdPerVesh: 2, kasPerVesh: 0, asOf: 0 })).toBe(text);
  expect(formatUsd(coins, undefined)).toBeUndefined();
});

test('cents and thousands of dollars are written by the same rules', async () => {
  await setLanguage('de');
  expect([0.004, 0.3, 617.28].map((coins) => formatUsd(coins, { usdPerVesh: 2, kasPerVesh: 0, asOf: 0 }))).toEqual([
    '<$0,01',
    '$0,600',
    '$1.234,56',
  ]);
});
