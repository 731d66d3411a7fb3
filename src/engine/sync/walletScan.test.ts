import { expect, onTestFinished, test } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { type TabOptions, TestTab } from '../../../localnet/testTab';
import { ledgerReady } from '../../ledger/bytes';

await ledgerReady;
const { browser, shop, control } = await testNetwork({ firstBlocks: 2_000 });
const COIN = 100_000_000n;

function open(options?: TabOptions): TestTab {
  const tab = new TestTab(browser, options);
  onTestFinished(() => tab.close());
  return tab;
}

test('finds its coins, pays, and goes on after the tab was closed', async () => {
  const tab = open();
  await control('pay', { to: tab.address, amounts: ['2000000000', '1000000000'] });
  await control('blocks', { count: 620 });
  expect(await tab.ready()).toMatchObject({ balanceSompi: '3000000000', spendableSompi: '3000000000', verified: true });

  const { txid } = await tab.pay(shop, 5n * COIN, 'Tea');
  expect(await tab.history()).toMatchObject({ total: 2, pendingOutgoing: [{ txid, amountVesh: 5.03 }] });
  tab.close();

  const again = open({ phrase: tab.phrase });
  expect(await again.history()).toMatchObject({ pendingOutgoing: [{ txid }] });
  await control('blocks', { count: 12 });
  await again.until(({ balanceSompi }) => balanceSompi === '2497000000');
  expect((await again.history()).rows[0]).toMatchObject({ txid, kind: 'sent', memo: 'Tea', recipient: shop });
});
