import { expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { readInBrowser } from '../../../localnet/workerHere';

const { browser, shop, control } = await testNetwork({ firstBlocks: 2_500 });

test('the proof of an own payment is made and checked without naming the payment to anybody', async () => {
  const [ann, ben] = await Promise.all([1, 2].map(() => new TestWallet(`${browser}/daemon`).open()));
  const driver = await readInBrowser(browser, ann!);
  const { txid } = await ann!.pay(shop, 500_000_000n, { memo: 'Tea' });
  await control('blocks', { count: 30 });
  const daa = await vi.waitFor(async () => {
    const { rows } = await driver.history(9, 0, ann!.token);
    expect(rows[0]).toMatchObject({ txid });
    return rows[0]!.daaScore;
  }, 20_000);

  const named: string[] = [];
  const nameIt = async (one: string) => void named.push(one);
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (url: string, options: RequestInit) => {
    named.push(url);
    return fetch(url, options);
  });
  const [proof] = (await driver.proofs(txid, ann!.token)).proofs;
  expect(await driver.checkProof(proof!, nameIt, ann!.token)).toMatchObject({ valid: true, recipient: shop, memo: 'Tea' });
  expect(named.filter((one) => one.includes(txid) || one.endsWith(`below=${daa}`))).toEqual([]);

  const { txid: other } = await ben!.pay(shop, 500_000_000n);
  await control('blocks', { count: 30 });
  await driver.checkProof({ ...proof, txid: other }, nameIt, ann!.token);
  expect(named).toContain(other);
});
