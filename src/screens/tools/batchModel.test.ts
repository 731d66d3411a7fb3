import { beforeAll, expect, test } from 'vitest';
import { TestWallet } from '../../../localnet/testWallet';
import type { WalletStatus } from '../../connection/serviceRecords';
import { ledgerReady } from '../../ledger/bytes';
import { batchView } from './batchModel';

const status = {
  address: 'vesh:own',
  network: 'mainnet',
  synced: true,
  spend_ready: true,
  balance_tv: 10,
  spendable_tv: 10,
  note_count: 3,
} as unknown as WalletStatus;
let address: string;
beforeAll(async () => {
  await ledgerReady;
  ({ address } = new TestWallet(''));
});

const viewOf = (text: string, { fee = '', ...changes }: Partial<WalletStatus> & { fee?: string } = {}) =>
  batchView({ list: { text, orders: [] }, fee, status: { ...status, ...changes }, together: false, outflow: 0, hide: (amount) => amount });

test('a list is reviewed when everybody on it can be paid', () => {
  const view = viewOf(`${address}, 1.25\n\n${address.toUpperCase()} , 0.5, Rent`);
  expect(view.lines.map(({ to }) => to)).toEqual([address, address]);
  expect(view).toMatchObject({ recipients: 2, total: 175_000_000n, fee: { from: 6_000_000n }, canReview: true });
  expect(viewOf('').canReview).toBe(false);
});

test.for([
  ['a mistyped address', (to: string) => `${to.slice(0, -1)}${to.endsWith('q') ? 'p' : 'q'}, 1`, 'batchSend.invalidLine'],
  ['a decimal comma', (to: string) => `${to}, 1,5`, 'batchSend.decimalComma'],
  ['no amount', (to: string) => `${to}, much`, 'batchSend.invalidLine'],
  ['a memo that is too long', (to: string) => `${to}, 1, ${'€'.repeat(171)}`, 'batchSend.longNote'],
] as const)('%s is found before anybody is paid', ([, line, of]) => {
  const view = viewOf(`${address}, 1\n${line(address)}`);
  expect(view).toMatchObject({ canReview: false, problem: { line: 2, message: { of } } });
});

test.for([
  ['more than there is, with the fees', {}, '9.98', 'send.notEnough'],
  ['what has not settled yet', { maturing_tv: 5 }, '10.01', 'send.maturingHint'],
  ['a wallet that still reads the chain', { synced: false, spend_ready: false }, '1', 'send.catchingUp'],
] as const)('%s cannot be paid out', ([, changes, amount, of]) => {
  expect(viewOf(`${address}, ${amount}`, changes)).toMatchObject({ canReview: false, refusal: { of } });
});

test('a fee that is none keeps the list from being sent', () => {
  expect([viewOf(`${address}, 1`, { fee: '0' }).canReview, viewOf(`${address}, 1`, { fee: '0.05' }).feeSompi]).toEqual([false, 5_000_000]);
});
