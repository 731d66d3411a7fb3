/*
 * Checks what sendModel makes of typed texts and a wallet status: the order, the limits, the fees
 * and the messages. Most cases go through viewOf, which starts from a payment that can be ordered
 * and changes only what the case is about. Amounts are typed in coins and expected in sompi,
 * 100,000,000 to the coin. The last tests cover payment links and the way from a paid order back
 * to a draft.
 */
import { expect, test } from 'vitest';
import type { WalletStatus } from '../../connection/serviceRecords';
import { draftOf } from '../../stores/sendDraft';
import { budgetMessage, EMPTY_FORM, feeMessage, feeRange, readPaymentText, type SendForm, sendView } from './sendModel';

const SHOP = `vesh:${'q'.repeat(75)}`;
const OWN = `vesh:${'p'.repeat(75)}`;
/**
 * Three notes cost the lowest fee, 0.03, so 99.97 of these 100 coins can be sent.
 */
const ready: WalletStatus = { address: OWN, network: 'mainnet', synced: true, spend_ready: true, spendable_tv: '100', note_count: 3 };

const viewOf = (form: Partial<SendForm>, status: WalletStatus = {}, outflowTv = 0) =>
  sendView({ ...EMPTY_FORM, to: SHOP, amount: '5', ...form }, { ...ready, ...status }, outflowTv);

// A comma works as a decimal point, and digits after the eighth are cut off, not rounded. Zero and
// unreadable text give no order.
test.for<[typed: string, sompi: bigint | undefined]>([
  ['1.', 100_000_000n],
  ['.5', 50_000_000n],
  ['1,5', 150_000_000n],
  ['2e-3', 200_000n],
  ['0.123456789', 12_345_678n],
  ['0.00000001', 1n],
  ['33.33333333', 3_333_333_333n],
  ['', undefined],
  ['.', undefined],
  ['0', undefined],
  ['five', undefined],
])('the amount "%s" orders %s sompi', ([amount, sompi]) => {
  expect(viewOf({ amount }).order?.amountSompi).toBe(sompi);
});

test('what is reviewed is the whole payment, tidied', () => {
  const { order } = viewOf({ to: ` ${SHOP}\n`, memo: ' Lunch ', fee: '0,5' });
  expect(order).toEqual({ to: SHOP, amountSompi: 500_000_000n, feeSompi: 50_000_000, memo: 'Lunch' });
});

interface Case {
  when: string;
  form?: Partial<SendForm>;
  status?: WalletStatus;
  outflowTv?: number;
  /**
   * The key of the expected message; left out where neither the budget nor the wallet has anything
   * to say, as with a bad address.
   */
  says?: string;
}

// With 30 coins arriving, 120 plus the fee fits into 130, so waiting helps. An amount of exactly
// 100 is not above the budget, so the message is that it is not enough.
test.for<Case>([
  { when: 'the address is none', form: { to: SHOP.toUpperCase() } },
  { when: 'amount and fee are more than there is', form: { amount: '99.97000001' }, says: 'send.notEnough' },
  { when: 'a custom fee is too much', form: { amount: '99', fee: '1.1' }, says: 'send.notEnough' },
  { when: 'the rest is still arriving', form: { amount: '120' }, status: { maturing_tv: '30' }, says: 'send.maturingHint' },
  { when: 'only the fee is missing, though more arrives', form: { amount: '100' }, status: { maturing_tv: '30' }, says: 'send.notEnough' },
  { when: 'earlier payments have taken it', outflowTv: 200, says: 'send.notEnough' },
  { when: 'the chain is still read', status: { synced: false, spend_ready: false }, says: 'send.catchingUp' },
  { when: 'the service gets ready', status: { spend_ready: false }, says: 'send.gettingReady' },
  { when: 'coins are worth nothing', status: { network: 'testnet' }, says: 'send.networkNotSignable' },
  { when: 'nobody knows whose wallet it is', status: { address: null }, says: 'send.catchingUp' },
])('nothing can be reviewed while $when', ({ form = {}, status, outflowTv, says }) => {
  const view = viewOf(form, status, outflowTv);
  expect(view.order).toBeUndefined();
  // A budget problem comes before a wallet that is not ready.
  expect((budgetMessage(view, (text) => text) ?? view.notReady)?.of).toBe(says);
});

test('everything but the fee can be sent, to the last sompi', () => {
  expect(viewOf({ amount: '99.97' }).order).toBeDefined();
  expect(viewOf({}).most).toBe(9_997_000_000n);
  expect(viewOf({ fee: '1' }).most).toBe(9_900_000_000n);
  // The fee is more than the 0.02 there is; the result stops at zero and does not go negative.
  expect(viewOf({}, { spendable_tv: '0.02' }).most).toBe(0n);
});

// With no notes counted, the upper end is the fee of a full transaction. A typed fee lifts the
// lower end only when it is above 0.03.
test.for<[form: Partial<SendForm>, notes: number, summary: object]>([
  [{}, 3, { fee: '0.03', total: '5.03' }],
  [{}, 0, { min: '0.03', max: '0.245786', total: '5.245786' }],
  // The service raises a fee that is too low.
  [{ fee: '0.1' }, 38, { min: '0.1', max: '0.245786', total: '5.245786' }],
  [{ fee: '0.01' }, 1, { fee: '0.03', total: '5.03' }],
  [{ fee: '0.5' }, 38, { fee: '0.5', total: '5.5' }],
])('a payment with %o out of %i notes says what it costs', ([form, note_count, summary]) => {
  expect(feeMessage(viewOf(form, { note_count }))?.values).toEqual(summary);
});

test('in parts, each one pays a fee', () => {
  // Two full transactions at 24,578,600 and a last one at 15,741,800 make 64,899,000. The lower
  // end is twice the minimum fee.
  expect(feeRange(undefined, 100, true)).toMatchObject({ from: 6_000_000n, upTo: 64_899_000n });
  // A service that does not say how many notes there are takes no more than was read, either.
  expect(feeRange(undefined, undefined, true)).toMatchObject({ upTo: 49_157_200n, limit: { inAll: 49_157_200n } });
});

test('a payment text says the whole payment', () => {
  // toEqual passes over keys that are undefined, so payeeName need not be listed.
  expect(readPaymentText(`${SHOP}?amount=1.5&memo=Order%2012`)).toEqual({ to: SHOP, amount: '1.5', memo: 'Order 12' });
  expect(readPaymentText(SHOP)).toEqual({ to: SHOP, amount: '', memo: '' });
  expect(readPaymentText(`${SHOP}?memo=${'é'.repeat(300)}`).memo).toBe('é'.repeat(256));
});

test('what is still owed is ordered to the last sompi', () => {
  const paid = viewOf({ amount: '33333333.33333333', fee: '0.3', memo: 'Rent' }, { spendable_tv: '40000000' }).order!;
  // The rest goes through the draft as text and must come back as the same number, with fee and
  // memo unchanged.
  expect(viewOf(draftOf(paid, 1_234_567_800_000_001n), { spendable_tv: '40000000' }).order).toEqual({ ...paid, amountSompi: 1_234_567_800_000_001n });
  expect(draftOf(paid, 0n).amount).toBe('');
});
