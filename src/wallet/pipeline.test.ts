import { beforeEach, describe, expect, test } from 'vitest';
import type { Trouble } from '../../localnet/control';
import { testNetwork } from '../../localnet/testNetwork';
import { TestWallet } from '../../localnet/testWallet';
import type { PreparedBundle } from '../connection/serviceRecords';
import { t } from '../i18n/translate';
import { FULL_TX_FEE_SOMPI } from '../ledger/fees';
import { removeStored } from '../platform/storage';
import { markUnknownSubmit, requestIdFor } from '../stores/unknownSubmits';
import { type Payment, prepareSendAhead, sendNoncustodial } from './pipeline';
import { FragmentedWalletError, PartialSendError, SubmitUnknownError } from './sendErrors';

const VESH = 100_000_000n;
const FEE = 3_000_000n;
const network = await testNetwork();
const { control } = network;
let ann: TestWallet;
let ben: TestWallet;

beforeEach(async () => {
  removeStored('vesh_unknown_submits');
  [ann, ben] = await Promise.all([newWallet(), newWallet()]);
});

const newWallet = () => new TestWallet(`${network.browser}/daemon`).open();
const confirm = () => control('blocks', { count: 1_000 });

const order = (more: Partial<Payment> = {}): Payment => ({
  seed: ann.phrase,
  network: 'mainnet',
  to: ben.address,
  amountSompi: 3n * VESH,
  memo: 'Lunch',
  feeLimit: { each: BigInt(FULL_TX_FEE_SOMPI) },
  ...more,
});
const balance = async (wallet: TestWallet) => BigInt((await wallet.status()).balance_sompi!);

test('a payment goes out once, through all its stages', async () => {
  const stages: string[] = [];
  const service = ann.service();
  const ahead = prepareSendAhead(order(), service);
  const result = await sendNoncustodial(order(), { service, ahead, onStage: (stage) => stages.push(stage) });
  expect(stages).toEqual(['proving', 'signing', 'broadcasting']);
  expect(result).toMatchObject({ amount_sompi: 300_000_000, fee_sompi: 3_000_000, txids: [result.txid] });
  await confirm();
  expect([await balance(ann), await balance(ben)]).toEqual([97n * VESH - FEE, 103n * VESH]);
  expect(requestIdFor(order()).retry).toBe(false);
});

test.for<[string, Trouble]>([
  ['is lost before it arrives', { route: '/submit', cutAfter: 0 }],
  ['arrives, and its answer is lost', { route: '/submit', cutAfter: 0, when: 'after' }],
  ['arrives, and its answer breaks off', { route: '/submit', cutAfter: 20, when: 'after' }],
  ['meets a broken gateway', { route: '/submit', status: 502, body: '<h1>Bad gateway</h1>' }],
  ['meets a broken gateway behind the service', { route: '/submit', status: 502, body: '<h1>Bad gateway</h1>', when: 'after' }],
  ['has an unknown end', { route: '/submit', status: 500, body: { error: 'Lost the node.', outcome_unknown: true }, when: 'after' }],
  ['is answered without a text', { route: '/submit', status: 200, body: '', when: 'after' }],
])('a payment that %s is never paid twice', async ([, trouble]) => {
  const service = ann.service();
  await control('trouble', trouble);
  await expect(sendNoncustodial(order(), { service })).rejects.toThrow(SubmitUnknownError);
  const { txid } = await sendNoncustodial(order(), { service });
  expect(txid).toMatch(/^[0-9a-f]{64}$/);
  await confirm();
  expect([await balance(ann), await balance(ben)]).toEqual([97n * VESH - FEE, 103n * VESH]);
});

test('a refusal before anything was sent leaves nothing to remember', async () => {
  await control('trouble', { route: '/prepare', status: 409, body: { error: 'no such wallet' } });
  await expect(sendNoncustodial(order(), { service: ann.service() })).rejects.toThrow('no such wallet');
  expect(requestIdFor(order()).retry).toBe(false);
});

test.for([
  ['This wallet is merging its own notes.', 'noncustodial.finishingMerge'],
  ['An earlier payment is still being prepared.', 'noncustodial.waitingPrevious'],
] as const)('a payment waits after "%s"', async ([error, note]) => {
  await control('trouble', { route: '/prepare', status: 409, body: { error } });
  const notes: (string | undefined)[] = [];
  await sendNoncustodial(order(), { service: ann.service(), onStage: (_, progress) => notes.push(progress.note) });
  expect(notes).toContain(t(note));
});

test('a payment whose second delivery is refused went out, and is reported as sent', async () => {
  const refusal = { status: 409, body: { error: 'nullifier already claimed' } };
  await control('trouble', { route: '/submit', ...refusal, when: 'after' });
  const { fee_sompi, txids } = await sendNoncustodial(order(), { service: ann.service() });
  expect([fee_sompi, txids.length]).toEqual([3_000_000, 1]);
  await confirm();
  expect([await balance(ann), await balance(ben)]).toEqual([97n * VESH - FEE, 103n * VESH]);
});

test('what another tab sends meanwhile is not sent beside it', async () => {
  const service = ann.service();
  const ahead = prepareSendAhead(order(), service);
  await ahead.promise;
  const onStage = (stage: string) => stage === 'broadcasting' && markUnknownSubmit(order(), 'of the other tab');
  await expect(sendNoncustodial(order(), { service, ahead, onStage })).rejects.toThrow(t('noncustodial.waitingPrevious'));
  expect(requestIdFor(order()).rid).toBe('of the other tab');
  removeStored('vesh_unknown_submits');

  await control('trouble', { route: '/submit', cutAfter: 0, when: 'after' });
  await expect(sendNoncustodial(order(), { service })).rejects.toThrow(SubmitUnknownError);
  expect(await sendNoncustodial(order(), { service, ahead })).toMatchObject({ parts: [{ earlier: true }] });
  await confirm();
  expect(await balance(ben)).toBe(103n * VESH);
});

describe('a service that lies is refused before anything is signed', () => {
  const more = (sompi: string | undefined, by: bigint) => String(BigInt(sompi!) + by);
  test.for<[string, (prepared: PreparedBundle) => PreparedBundle, string]>([
    ['the amount', (prepared) => ({ ...prepared, amount_sompi_exact: more(prepared.amount_sompi_exact, 1n) }), 'noncustodial.amountChanged'],
    ['the rest', (prepared) => ({ ...prepared, remaining_sompi_exact: '1' }), 'noncustodial.amountChanged'],
    ['the payee', (prepared) => payeeIs(prepared, { to: ann.address }), 'signerError.changed'],
    ['the memo', (prepared) => payeeIs(prepared, { memo: 'Dinner' }), 'signerError.changed'],
    ['the coins', (prepared) => ({ ...prepared, spend_auth: [] }), 'signerError.changed'],
  ])('about %s', async ([, lie, reason]) => {
    const sending = sendNoncustodial(order(), { service: ann.service(lie) });
    await expect(sending).rejects.toThrow(t(reason as 'noncustodial.amountChanged'));
    expect(await balance(ben)).toBe(100n * VESH);
  });

  test('and one that lies afterwards is not believed', async () => {
    await control('trouble', { route: '/submit', body: { amount_sompi: 1, amount_sompi_exact: '1', fee_sompi: 0, fee_sompi_exact: '0' } });
    const result = await sendNoncustodial(order(), { service: ann.service() });
    expect(result).toMatchObject({ amount_sompi: 300_000_000, fee_sompi: 3_000_000 });
  });

  test('about the fee, which the user has read', async () => {
    const dear = (prepared: PreparedBundle) => ({ ...prepared, fee_sompi_exact: '24578601' });
    await expect(sendNoncustodial(order(), { service: ann.service(dear) })).rejects.toThrow('0.245786');
    const custom = order({ feeSompi: 60_000_000 });
    await expect(sendNoncustodial(custom, { service: ann.service() })).rejects.toThrow('0.245786');
    const { fee_sompi } = await sendNoncustodial({ ...custom, feeLimit: { each: 60_000_000n } }, { service: ann.service() });
    expect(fee_sompi).toBe(60_000_000);
  });

  function payeeIs(prepared: PreparedBundle, change: object): PreparedBundle {
    const disclosure = prepared.disclosure as { payees: object[] };
    const [payee, ...others] = disclosure.payees;
    return { ...prepared, disclosure: { ...disclosure, payees: [{ ...payee, ...change }, ...others] } };
  }
});

describe('a wallet of many small notes', () => {
  /** What a payment that stopped still owes. */
  const restOf = (payment: Payment, failure: unknown) => {
    const { parts } = failure as PartialSendError;
    return { ...payment, amountSompi: payment.amountSompi - BigInt(parts.reduce((sum, part) => sum + part.amount_sompi, 0)) };
  };

  beforeEach(async () => {
    await control('pay', { to: ann.address, amounts: Array<string>(100).fill(String(VESH)) });
    await confirm();
  });

  test('pays in parts when that is asked for, each knowing the rest', async () => {
    const parts: [number, number][] = [];
    const all = order({ amountSompi: 190n * VESH, multi: true });
    const result = await sendNoncustodial(all, {
      service: ann.service(),
      onStage: (_, { part, parts: estimate }) => parts.push([part, estimate]),
    });
    expect(result.parts.length).toBeGreaterThan(1);
    expect(result.amount_sompi).toBe(19_000_000_000);
    expect(parts.at(-1)![0]).toBe(result.parts.length);
    await confirm();
    expect(await balance(ben)).toBe(290n * VESH);
  });

  test('sends nothing when it is not', async () => {
    const sending = sendNoncustodial(order({ amountSompi: 190n * VESH }), { service: ann.service() });
    await expect(sending).rejects.toThrow(FragmentedWalletError);
    expect((await ann.status()).pending_out_sompi).toBe('0');
  });

  test('tells which parts went out, and pays only the rest the next time', async () => {
    const all = order({ amountSompi: 190n * VESH, multi: true });
    const service = ann.service();
    let submits = 0;
    const losing = { ...service, submit: async (...args: Parameters<typeof service.submit>) => {
      submits += 1;
      if (submits === 2) await control('trouble', { route: '/submit', cutAfter: 0, when: 'after' });
      return service.submit(...args);
    } };
    const failure = await sendNoncustodial(all, { service: losing }).catch((error: unknown) => error);
    expect(failure).toBeInstanceOf(PartialSendError);
    expect((failure as PartialSendError).parts).toHaveLength(1);
    await sendNoncustodial(restOf(all, failure), { service });
    await confirm();
    expect(await balance(ben)).toBe(290n * VESH);
  });

  test('that stops twice pays no part again', async () => {
    const service = ann.service();
    /** After so many that go well. */
    const loseOne = async (payment: Payment, after: number) => {
      if (after > 0) await control('trouble', { route: '/submit', delayMs: 1, times: after });
      await control('trouble', { route: '/submit', cutAfter: 0, when: 'after' });
      return restOf(payment, await sendNoncustodial(payment, { service }).catch((error: unknown) => error));
    };
    const all = order({ amountSompi: 190n * VESH, multi: true });
    const rest = await loseOne(await loseOne(all, 1), 0); // the second part, then the third
    await sendNoncustodial(rest, { service });
    await confirm();
    expect(await balance(ben)).toBe(290n * VESH);
  });
});
