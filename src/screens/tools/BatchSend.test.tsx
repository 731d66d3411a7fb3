import { expect, test } from 'vitest';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import type { WalletStatus } from '../../connection/serviceRecords';
import { setActiveWalletToken } from '../../connection/walletTokens';
import { ledgerReady } from '../../ledger/bytes';
import { setStored } from '../../platform/storage';
import { BatchSend } from './BatchSend';

test('what a list costs does not change while it is reviewed: so much was allowed when it was opened', async () => {
  await ledgerReady;
  const { token, address } = new TestWallet('');
  setActiveWalletToken(token);
  setStored('pay_lists_v1', JSON.stringify({ [token]: { text: `${address}, 1\n${address}, 2`, orders: [] } }));
  const status: WalletStatus = { address, network: 'mainnet', synced: true, spend_ready: true, spendable_tv: '10', note_count: 38 };
  const { rerender } = await renderPage(<BatchSend status={status} onRefresh={() => {}} />);
  const review = [...document.querySelectorAll('button')].find(({ textContent }) => textContent.startsWith('Review'))!;
  await happen(() => review.click());
  const sheet = document.querySelector('[role="dialog"]')!;
  const read = sheet.textContent;
  await rerender(<BatchSend status={{ ...status, note_count: 1 }} onRefresh={() => {}} />);
  expect(read).toContain('VESH');
  expect(sheet.textContent).toBe(read);
});
