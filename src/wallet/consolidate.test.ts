import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Trouble } from '../../localnet/control';
import { testNetwork } from '../../localnet/testNetwork';
import { TestWallet } from '../../localnet/testWallet';
import type { PreparedBundle } from '../connection/serviceRecords';
import { type MessageKey, t } from '../i18n/translate';
import { FULL_TX_FEE_SOMPI } from '../ledger/fees';
import { removeStored } from '../platform/storage';
import { requestIdFor } from '../stores/unknownSubmits';
import { type ConsolidationOptions, consolidateNotes, type NoteChange } from './consolidate';
import { type Payment, type PaymentService, prepareSendAhead, sendNoncustodial } from './pipeline';

const VESH = 100_000_000n;
/** The bank welcomes each wallet with so many notes of 20 VESH. */
const WELCOME_NOTES = 5;
const network = await testNetwork();
const { control } = network;
let ann: TestWallet;
let ben: TestWallet;

beforeEach(async () => {
  removeStored('vesh_unknown_submits');
  [ann, ben] = await Promise.all([newWallet(), newWallet()]);
});

/** Number of the newest block. */
let tip = 0;
const newWallet = () => new TestWallet(`${network.browser}/daemon`).open(tip);
const settle = async () => void ({ tip } = await control('blocks', { count: 700 }));
const balance = async (wallet: TestWallet) => BigInt((await wallet.status()).balance_sompi!);
const notes = async (wallet: TestWallet) => (await wallet.status()).note_count!;

/** Beside the welcome ones. */
async function give(...amounts: bigint[]): Promise<void> {
  for (let from = 0; from < amounts.length; from += 200) {
    await control('pay', { to: ann.address, amounts: amounts.slice(from, from + 200).map(String) });
  }
  await settle();
}

async function consolidate(change: Partial<NoteChange>, options: Partial<ConsolidationOptions> = {}, device = { consolidateNotes }) {
  const { spendable_sompi, note_count } = await ann.status();
  const now = { spendableSompi: BigInt(spendable_sompi!), notes: note_count! };
  return device.consolidateNotes({ seed: ann.phrase, network: 'mainnet', address: ann.address, ...now, ...change }, { service: ann.service(), ...options });
}

const order = (amountSompi: bigint, memo = ''): Payment => ({
  seed: ann.phrase,
  network: 'mainnet',
  to: ben.address,
  amountSompi,
  memo,
  feeLimit: { each: BigInt(FULL_TX_FEE_SOMPI) },
});
const pay = (amountSompi: bigint) => sendNoncustodial(order(amountSompi), { service: ann.service() });

const feesOf = (results: readonly { fee_sompi: number }[]) => BigInt(results.reduce((sum, { fee_sompi }) => sum + fee_sompi, 0));

describe('100 notes', () => {
  beforeEach(() => give(...Array<bigint>(100 - WELCOME_NOTES).fill(10n * VESH)));

  // One transaction merges 38 notes at most, and what it makes has to settle first.
  test.for([
    { hold: 1, passes: 3, left: 3, later: 1 },
    { hold: 2, passes: 3, left: 3, later: 1 },
    { hold: 3, passes: 3, left: 3, later: 0 },
    { hold: 5, passes: 5, left: 5, later: 0 },
  ])('become $hold', async ({ hold, passes, left, later }) => {
    const before = await balance(ann);
    const first = await consolidate({ hold });
    expect(first).toMatchObject({ rounds: passes, inputs: 100, more: later > 0 });
    await settle();
    expect(await notes(ann)).toBe(left);
    const rest = later > 0 ? [await consolidate({ hold })] : [];
    expect(rest).toMatchObject(rest.map(() => ({ rounds: later, more: false })));
    await settle();
    expect([await notes(ann), await balance(ann)]).toEqual([hold, before - feesOf([first, ...rest])]);
  });

  test('become 3 while payments go out in between, and no sompi is missing', async () => {
    const before = await balance(ann);
    const results: { fee_sompi: number }[] = [];
    const payments = [5n * VESH, VESH + 1n];
    const service = ann.service();
    const submit: PaymentService['submit'] = async (...prepared) => {
      const result = await service.submit(...prepared);
      const amount = payments.shift();
      if (amount) results.push(await pay(amount));
      return result;
    };
    for (let more = true; more; await settle()) {
      const run = await consolidate({ hold: 3 }, { service: { ...service, submit } });
      results.push(run);
      more = run.more;
    }
    expect([await notes(ann), await balance(ben)]).toEqual([3, 106n * VESH + 1n]);
    expect(await balance(ann)).toBe(before - 6n * VESH - 1n - feesOf(results));
  });

  test('are merged as far as it went when a later transaction fails', async () => {
    const onProgress = () => control('trouble', { route: '/submit', status: 409, body: { error: 'rejected transaction' } });
    const result = await consolidate({ hold: 5 }, { onProgress });
    expect(result).toMatchObject({ rounds: 1, txids: [result.txid], more: true, stoppedBecause: 'rejected transaction' });
    await control('clear', {});
  });
});

test.for([
  { has: [], hold: 2, become: [2] }, // 5 notes of 20 VESH
  { has: [], hold: 4, become: [4] },
  { has: [], hold: 7, become: [7] },
  { has: [], hold: 12, become: [10, 12] },
  { has: [VESH / 20n, VESH / 20n, VESH / 100n], hold: 9, become: [9] }, // the smallest is not worth its fee
])('the welcome notes and $has become $become', async ({ has, hold, become }) => {
  if (has.length > 0) await give(...has);
  for (const count of become) {
    expect(await consolidate({ hold })).toMatchObject({ more: count !== hold });
    await settle();
    expect(await notes(ann)).toBe(count);
  }
});

test('a merge waits while another device holds the notes for a payment; one that nobody asked for is left out', async () => {
  const busy = { route: '/prepare', status: 409, body: { error: 'The wallet service is still preparing other payments with these coins.' } };
  await control('trouble', busy);
  await expect(consolidate({}, { leaveHalf: true })).rejects.toThrow('still preparing other payments');
  await control('trouble', busy);
  expect(await consolidate({})).toMatchObject({ inputs: 5 });
});

test('a merge that nobody asked for leaves half of the money to pay with', async () => {
  await control('pay', { to: ann.address, amounts: Array<string>(45).fill(String(20n * VESH)) });
  await control('blocks', { count: 20 });
  // Only the welcome notes can be spent yet.
  await expect(consolidate({}, { leaveHalf: true, maxRounds: 1 })).rejects.toThrow(t('noncustodial.fewerThanThree'));
  await settle();
  expect(await consolidate({}, { leaveHalf: true, maxRounds: 1 })).toMatchObject({ inputs: 25 });
});

test.for(['here', 'on another device'])('a payment that was prepared before a merge %s has lost its notes to it, and is prepared afresh', async (where) => {
  const lunch = order(3n * VESH, 'Lunch');
  const service = ann.service();
  await control('pay', { to: ann.address, amounts: [String(5n * VESH)] });
  const ahead = prepareSendAhead(lunch, service);
  await ahead.promise;
  if (where !== 'here') vi.resetModules(); // it remembers nothing of what this one does
  const merge = await consolidate({ hold: 3 }, {}, await import('./consolidate'));
  await settle(); // there is more to spend than before
  const sent = await sendNoncustodial(lunch, { service, ahead });
  await settle();
  expect([await balance(ben), await balance(ann)]).toEqual([103n * VESH, 102n * VESH - feesOf([merge, sent])]);
});

describe('nothing is sent', () => {
  const dear = (prepared: PreparedBundle) => ({ ...prepared, fee_sompi_exact: '7498001' });
  test.for<[string, MessageKey, () => Promise<unknown>]>([
    ['of too little', 'noncustodial.notEnoughToConsolidate', () => consolidate({ spendableSompi: 24_578_600n })],
    ['when there are as many notes as wanted', 'noncustodial.fewerThanThree', () => consolidate({ hold: 5 })],
    ['for a fee too high', 'noncustodial.unsafeConsolidation', () => consolidate({}, { service: ann.service(dear) })],
    ['to another wallet', 'serviceTrust.foreignAddress', () => consolidate({ address: ben.address })],
  ])('%s', async ([, reason, merge]) => {
    await expect(merge()).rejects.toThrow(t(reason as 'noncustodial.fewerThanThree'));
    expect(await ann.status()).toMatchObject({ balance_sompi: String(100n * VESH), pending_out_sompi: '0' });
  });
});

const TROUBLES: Omit<Trouble, 'route'>[] = [
  { cutAfter: 0 },
  { cutAfter: 0, when: 'after' },
  { status: 502, body: '<h1>Bad gateway</h1>', when: 'after' },
  { status: 409, body: { error: 'rejected transaction' } },
  { delayMs: 5 },
];

const ROUNDS = process.env.SOAK ? 1_000 : 20;

test(`${ROUNDS} merges and payments at once, in all kinds of trouble, lose no sompi and pay once`, { timeout: 3_600_000 }, async () => {
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(Math.random() * items.length)]!;
  await give(...Array.from({ length: 150 }, () => BigInt(Math.floor(Math.exp(15 + 6 * Math.random())))));
  const before = (await balance(ann)) + (await balance(ben));
  const paid: string[] = [];
  const payUntilKnown = async (memo: string) => {
    const payment = order(BigInt(Math.floor(Math.random() * 1e7) + 1), memo);
    do {
      const failure = await sendNoncustodial(payment, { service: ann.service() }).catch((error: unknown) => error);
      if (!(failure instanceof Error)) return void paid.push(memo);
      await settle(); // merges may have taken all there was to pay with
    } while (requestIdFor(payment).retry);
  };
  for (let round = 0; round < ROUNDS; round += 1) {
    if (Math.random() < 0.6) await control('trouble', { ...pick(TROUBLES), route: pick(['/submit', '/submit', '/prepare', '/status']) });
    const merge = Math.random() < 0.8 ? consolidate({ hold: pick([1, 2, 3, 5, 40, 80]) }).catch(() => {}) : undefined;
    await Promise.all([merge, Math.random() < 0.8 && payUntilKnown(`Payment ${round}`)]);
    await control('clear', {});
    if (Math.random() < 0.6) await settle();
  }
  await settle();
  await Promise.all([ann, ben].map((wallet) => wallet.until(({ synced }) => synced === true)));
  const { rows } = await ann.history();
  const fees = rows.reduce((sum, { feeSompi }) => sum + BigInt(feeSompi ?? 0), 0n);
  expect((await balance(ann)) + (await balance(ben)) + fees).toBe(before);
  const arrived = (await ben.history()).rows.flatMap(({ memo }) => (memo?.startsWith('Payment') ? memo : []));
  expect(arrived.toSorted()).toEqual(paid.toSorted());
});
