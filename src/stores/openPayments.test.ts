import { expect, test, vi } from 'vitest';
import { TestStorage } from '../custody/testStorage';
import { clock } from '../platform/clock';
import type { SignedPayments } from './openPayments';

function payment(txid: string, id?: string): SignedPayments {
  const order = { to: `vesh:${txid}`, amountSompi: 5n, ...(id && { id }) };
  const traces = { txid, expires: clock.now() + 1_000_000, notes: [`note of ${txid}`], change: { [`change of ${txid}`]: '1' } };
  return { pays: [{ order, sompi: 5n }], feeSompi: 1n, traces };
}

test('a tab that full storage has refused once keeps what another tab has paid since', async () => {
  const storage = new TestStorage();
  vi.stubGlobal('localStorage', storage);
  const here = await import('./openPayments');
  vi.resetModules();
  const elsewhere = await import('./openPayments');
  const { setItem } = storage;
  storage.setItem = () => {
    throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  };
  here.openPayments('ann', payment('first'));
  storage.setItem = setItem;
  elsewhere.openPayments('ann', payment('second', 'line'));
  expect(here.openLine('line')).toBeDefined();
  here.openPayments('ann', payment('third'));
  expect(elsewhere.openOrders('ann').map(({ to }) => to)).toEqual(['first', 'second', 'third']);
});
