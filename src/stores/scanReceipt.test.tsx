import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { walletdApi } from '../connection/endpoints';
import { setWalletdBase } from '../connection/walletdBase';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { distrustReceipts, importScanReceipt, saveScanReceipt } from './scanReceipt';

const [FORMER, NEXT] = ['https://former.example', 'https://next.example'];
const answer = { receipt: 'ab', scannedDaa: 900, lowBlock: 'cd' };
let clock: TestClock;
const kept = () => JSON.parse(localStorage.getItem('vesh_scan_receipt_v1') ?? 'null');

beforeEach(() => {
  localStorage.clear();
  setWalletdBase(FORMER);
  clock = new TestClock();
  onTestFinished(() => replaceClock());
});

async function leave(receipt = answer.receipt): Promise<void> {
  vi.spyOn(walletdApi, 'scanReceiptExport').mockResolvedValue({ ...answer, receipt });
  await saveScanReceipt('vesh:ann');
}

test('one that is too long leaves the one before in place', async () => {
  const longest = 'a'.repeat(900_000);
  for (const receipt of [longest, `${longest}a`, '']) await leave(receipt);
  expect(kept()).toMatchObject({ receipt: longest, from: FORMER });
});

test('a service that does not answer holds nobody up, and its late answer is dropped', async () => {
  let late: (receipt: typeof answer) => void;
  vi.spyOn(walletdApi, 'scanReceiptExport').mockReturnValue(new Promise((resolve) => (late = resolve)));
  const saving = saveScanReceipt('vesh:ann');
  await clock.pass(5_000);
  await saving;
  late!(answer);
  await clock.pass(0);
  expect(kept()).toBe(null);
});

test('it is offered once, to another service, for its own wallet', async () => {
  await leave();
  const offer = vi.spyOn(walletdApi, 'scanReceiptImport').mockResolvedValue({ adopted: true });
  await importScanReceipt('vesh:ann', 'token'); // its maker has the scan
  setWalletdBase(NEXT);
  for (const address of ['vesh:bob', '']) await importScanReceipt(address, 'token');
  expect(offer).not.toHaveBeenCalled();
  for (const address of ['vesh:ann', 'vesh:ann']) await importScanReceipt(address, 'token');
  expect(offer.mock.calls).toEqual([['ab', 'token']]);
});

test('none is kept of a service that has named a foreign address', async () => {
  await leave();
  distrustReceipts();
  expect(kept()).toBe(null);
  await leave();
  expect(kept()).toBe(null);
  setWalletdBase(NEXT);
  await leave();
  expect(kept()).toMatchObject({ from: NEXT });
});

test('one that is refused is gone', async () => {
  await leave();
  setWalletdBase(NEXT);
  vi.spyOn(walletdApi, 'scanReceiptImport').mockRejectedValue(new Error('No.'));
  await importScanReceipt('vesh:ann', 'token');
  expect(kept()).toBe(null);
});

test.for([
  ['one of 14 days is offered', 0, 1],
  ['an older one is dropped', -1, 0],
  ['one from the future is dropped', 14 * 86_400_000 + 1_001, 0],
] as const)('%s', async ([, ms, counts]) => {
  await leave();
  localStorage.setItem('vesh_scan_receipt_v1', JSON.stringify({ ...kept(), at: clock.now() - 14 * 86_400_000 + ms }));
  setWalletdBase(NEXT);
  const offer = vi.spyOn(walletdApi, 'scanReceiptImport').mockResolvedValue({ adopted: true });
  await importScanReceipt('vesh:ann', 'token');
  expect([offer.mock.calls.length, kept()]).toEqual([counts, null]);
});
