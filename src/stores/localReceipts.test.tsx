import { expect, test } from 'vitest';
import {
  addLocalReceipt,
  forgetLocalReceipts,
  loadLastFinalBalance,
  loadLocalReceipts,
  LOCAL_RECEIPTS_MAX,
  saveLastFinalBalance,
} from './localReceipts';

test('the newest receipts are kept, and nothing received is none', () => {
  for (let n = 1; n <= LOCAL_RECEIPTS_MAX + 1; n += 1) addLocalReceipt(n, n % 2 === 0, n);
  addLocalReceipt(0, false);
  const kept = loadLocalReceipts();
  expect(kept).toHaveLength(LOCAL_RECEIPTS_MAX);
  expect([kept[0], kept.at(-1)]).toEqual([
    { amountTv: LOCAL_RECEIPTS_MAX + 1, ts: LOCAL_RECEIPTS_MAX + 1, whileAway: false },
    { amountTv: 2, ts: 2, whileAway: true },
  ]);
});

test('the last final balance is a number, or none', () => {
  expect(loadLastFinalBalance()).toBeUndefined();
  saveLastFinalBalance(0);
  expect(loadLastFinalBalance()).toBe(0);
  saveLastFinalBalance(12.5);
  saveLastFinalBalance(Number.NaN);
  expect(localStorage.getItem('last_final_balance_default')).toBe('12.5');
  localStorage.setItem('last_final_balance_default', 'much');
  expect(loadLastFinalBalance()).toBeUndefined();
});

test('a wallet that goes takes its own receipts along', () => {
  addLocalReceipt(1, false);
  saveLastFinalBalance(1);
  forgetLocalReceipts('another');
  expect([loadLocalReceipts().length, loadLastFinalBalance()]).toEqual([1, 1]);
  forgetLocalReceipts('default');
  expect([loadLocalReceipts().length, loadLastFinalBalance()]).toEqual([0, undefined]);
});
