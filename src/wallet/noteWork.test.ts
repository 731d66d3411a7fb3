import { expect, test } from 'vitest';
import { activeNoteWork, runExclusive, runMaintenancePass } from './noteWork';

/** Work that ends when it is told to. */
function work() {
  let end!: () => void;
  let fail!: (error: Error) => void;
  const done = new Promise<void>((resolve, reject) => ([end, fail] = [resolve, reject]));
  return { run: () => done, end, fail };
}

test("the user's merge waits for the wallet's own, and a payment for both", async () => {
  const order: string[] = [];
  const [own, users] = [work(), work()];
  const pass = runMaintenancePass(() => own.run().finally(() => order.push('own fails')));
  const merge = runExclusive(async () => {
    order.push('merge begins');
    await users.run();
    order.push('merge fails');
    throw new Error('No.');
  }).catch(() => {});
  const payment = activeNoteWork()!.then(() => order.push('payment'));
  expect(await runMaintenancePass(async () => void order.push('second pass'))).toBe(false);

  own.fail(new Error('No.'));
  await expect(pass).rejects.toThrow('No.');
  users.end();
  await Promise.all([merge, payment]);
  expect(order).toEqual(['own fails', 'merge begins', 'merge fails', 'payment']);
  expect(activeNoteWork()).toBeUndefined();
  expect(await runMaintenancePass(async () => {})).toBe(true);
});
