import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../i18n/translate';
import { pageLocks, replaceLocks } from '../platform/lock';
import { engineBusy } from '../stores/engineBusy';
import { runExclusive, runMaintenancePass } from './noteWork';

beforeEach(() => replaceLocks(pageLocks()));
afterEach(() => replaceLocks());

/** Work that ends when it is told to. */
function work() {
  let end!: () => void;
  const done = new Promise<void>((resolve) => (end = resolve));
  return { run: () => done, end };
}

test('what the user starts waits for the tidying up, says so, and lets none begin meanwhile', async () => {
  const order: string[] = [];
  const [own, payment] = [work(), work()];
  const begun = vi.fn<() => void>();
  const pass = runMaintenancePass('ann', async () => {
    begun();
    await own.run();
    throw new Error('No.');
  }).catch(() => order.push('tidying fails'));
  await vi.waitUntil(() => begun.mock.calls.length > 0);
  const paying = runExclusive('ann', () => payment.run().then(() => order.push('paid')), (note) => order.push(note));
  const second = runMaintenancePass('ann', async () => void order.push('tidying again'));
  await runMaintenancePass('ben', async () => void order.push('another wallet'));
  await vi.waitUntil(() => order.length > 0);
  own.end();
  await pass;
  expect(engineBusy()).toBe(true);
  payment.end();
  await paying;
  expect(engineBusy()).toBe(false);
  await second;
  expect(order).toEqual([t('send.finishingMerge'), 'tidying fails', 'paid', 'tidying again']);
});
