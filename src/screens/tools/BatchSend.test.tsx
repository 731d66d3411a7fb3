import { expect, test } from 'vitest';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import type { WalletStatus } from '../../connection/serviceRecords';
import { setActiveWalletToken } from '../../connection/walletTokens';
import { ledgerReady } from '../../ledger/bytes';
import { setStored } from '../../platform/storage';
import { BatchSend } from './BatchSend';

/** Opens the review of a list with two payments. */
async function openReview(facts: WalletStatus) {
  await ledgerReady;
  const { token, address } = new TestWallet('');
  setActiveWalletToken(token);
  setStored('pay_lists_v1', JSON.stringify({ [token]: { text: `${address}, 1\n${address}, 2`, orders: [] } }));
  const status: WalletStatus = { address, network: 'mainnet', synced: true, spend_ready: true, spendable_tv: '10', ...facts };
  const { rerender } = await renderPage(<BatchSend status={status} onRefresh={() => {}} />);
  const review = [...document.querySelectorAll('button')].find(({ textContent }) => textContent.startsWith('Review'))!;
  await happen(() => review.click());
  return { status, rerender, sheet: document.querySelector('[role="dialog"]')! };
}

test('what a list costs does not change while it is reviewed: so much was allowed when it was opened', async () => {
  const { status, rerender, sheet } = await openReview({ note_count: 38 });
  const read = sheet.textContent;
  await rerender(<BatchSend status={{ ...status, note_count: 1 }} onRefresh={() => {}} />);
  expect(read).toContain('VESH');
  expect(sheet.textContent).toBe(read);
});

test.for([
  { maturing_tv: '0', warns: false },
  { maturing_tv: '3', warns: true }, // such as the change of a payment just made
])('with two notes and $maturing_tv VESH maturing, it is said that two payments do not go out at once: $warns', async ({ maturing_tv, warns }) => {
  const { sheet } = await openReview({ note_count: 2, maturing_tv });
  expect(sheet.textContent.includes('about 1 of these 2 payments')).toBe(warns);
});
