import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { walletdApi } from '../connection/endpoints';
import { setWalletdBase } from '../connection/walletdBase';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { hasScanReceipt, importScanReceipt, saveScanReceipt } from './scanReceipt';

const [FORMER, NEXT] = ['https://former.example', 'https://next.example'];
const answer = { receipt: 'ab', scannedDaa: 900, lowBlock: 'cd' };
let clock: TestClock;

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
  expect(JSON.parse(localStorage.getItem('vesh_scan_receipt_v1')!)).toMatchObject({ receipt: longest, from: FORMER });
});

test('a service that does not answer holds nobody up, and its late answer is dropped', async () => {
  let late: (receipt: typeof answer) => void;
  vi.spyOn(walletdApi, 'scanReceiptExport').mockReturnValue(new Promise((resolve) => (late = resolve)));
  const saving = saveScanReceipt('vesh:ann');
  await clock.pass(5_000);
  await saving;
  late!(answer);
  await clock.pass(0);
  expect(hasScanReceipt('vesh:ann')).toBe(false);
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

test('one that is refused is gone', async () => {
  await leave();
  setWalletdBase(NEXT);
  vi.spyOn(walletdApi, 'scanReceiptImport').mockRejectedValue(new Error('No.'));
  await importScanReceipt('vesh:ann', 'token');
  expect(hasScanReceipt('vesh:ann')).toBe(false);
});

test.for([
  ['14 days old', 0, true],
  ['older', -1, false],
  ['from the future', 14 * 86_400_000 + 1_001, false],
] as const)('%s', async ([, ms, counts]) => {
  await leave();
  const stored = JSON.parse(localStorage.getItem('vesh_scan_receipt_v1')!);
  localStorage.setItem('vesh_scan_receipt_v1', JSON.stringify({ ...stored, at: clock.now() - 14 * 86_400_000 + ms }));
  expect(hasScanReceipt('vesh:ann')).toBe(counts);
  expect(localStorage.getItem('vesh_scan_receipt_v1') !== null).toBe(counts);
});
