import { beforeAll, describe, expect, test } from 'vitest';
import type { HistoryPage } from '../connection/serviceRecords';
import { fromHex, hash, ledgerReady, Reader, toHex, u32 } from '../ledger/bytes';
import { addressOf, viewKeyHex, viewKeyOf } from '../ledger/keys';
import { readPayment } from '../ledger/payment';
import type { AnchorDebug, EngineStatus, PaymentOptions, PreparedPayment } from './engineRecords';
import { exchangeHere, exchangeOn, newExchangeBoard } from './keyExchange';
import { type DraftedPayment, type Engine, type EngineModule, engineModule } from './scanEngine';
import { TestChain } from './testChain';

const COIN = 100_000_000n;
const FEE = 3_000_000n;
let engines: EngineModule;

beforeAll(async () => {
  await ledgerReady;
  engines = engineModule({ networkKey: 'ea4a6c63e29c520abef5507b132ec5f9954776aebebe7b92421eea691446d22c' });
});

/** A wallet that follows a chain. */
class Wallet {
  readonly key: string;
  readonly fvk: string;
  readonly address: string;
  readonly self: ReturnType<typeof viewKeyOf>['self'];
  engine: Engine;
  readonly #chain: TestChain;

  constructor(chain: TestChain, name: number) {
    const spend = hash('test', u32(name));
    const view = viewKeyOf(spend);
    this.key = toHex(spend);
    this.fvk = viewKeyHex(view);
    this.self = view.self;
    this.address = addressOf(view.self, 'mainnet');
    this.engine = new engines.Engine(this.fvk, JSON.stringify(chain.records[0]), 0n);
    this.#chain = chain;
  }

  /** Reads the chain to its end, and takes everything on it for settled. */
  follow(): this {
    while (Number(this.engine.scanned()) < this.#chain.records.at(-1)!.daa) {
      this.engine.ingest_page(this.#chain.pageAfter(this.engine.low()));
    }
    this.engine.set_anchor(JSON.stringify(this.#chain.records.at(-1)));
    return this;
  }

  status = () => JSON.parse(this.engine.status()) as EngineStatus;
  balance = () => BigInt(this.status().balance_sompi);
  history = (limit = 100, offset = 0) => JSON.parse(this.engine.history(limit, offset)) as HistoryPage;

  pay(to: string, amount: bigint, memo = '', options: PaymentOptions = {}): PreparedPayment {
    const payees = options.consolidate ? [] : [{ to, amount_sompi: String(amount), memo }];
    return JSON.parse(this.engine.prepare_payment(this.key, JSON.stringify(payees), JSON.stringify(options))) as PreparedPayment;
  }

  markSent({ positions, txid, outflow }: PreparedPayment): void {
    this.engine.mark_sent(JSON.stringify(positions), txid, BigInt(outflow));
  }
}

/** What stands on the chain of a prepared payment. */
const paymentIn = ({ bundle_hex }: PreparedPayment) => readPayment(new Reader(fromHex(bundle_hex))).bytes;

function newcomer(...values: bigint[]) {
  const chain = new TestChain();
  const [ann, tom] = [new Wallet(chain, 1), new Wallet(chain, 2)];
  for (const value of values) chain.add({ to: ann.self, value });
  ann.follow();
  return { chain, ann, tom };
}

test('a payment is held when sent, and booked on both sides when the chain shows it', () => {
  const { chain, ann, tom } = newcomer(20n * COIN, 5n * COIN);
  const payment = ann.pay(tom.address, 6n * COIN, 'Rent');
  expect(ann.status()).toMatchObject({ balance_sompi: '2500000000', spendable_sompi: '2500000000' });

  ann.markSent(payment);
  expect(ann.engine.unspent(JSON.stringify(payment.positions))).toBe(false);
  expect(ann.status()).toEqual({
    balance_sompi: '2500000000',
    notes: 2,
    spendable_sompi: '1103000000', // the free note, and what leaves
    maturing_sompi: '1397000000', // the change
    pending_in_sompi: '0',
    pending_out_sompi: '603000000',
    pending_change_sompi: '0',
    spend_ready: true,
  });

  chain.add({ payments: [paymentIn(payment)] });
  for (const wallet of [ann, tom]) wallet.follow();
  expect(ann.status()).toMatchObject({ balance_sompi: '1897000000', pending_out_sompi: '0', maturing_sompi: '0' });
  expect(tom.status()).toMatchObject({ balance_sompi: '600000000', notes: 1 });
  const row = { txid: payment.txid, daaScore: 3, amountVesh: 6, amountSompi: '600000000', memo: 'Rent', confs: 1 };
  expect(ann.history()).toMatchObject({
    total: 3,
    rows: [{ ...row, kind: 'sent', feeSompi: '3000000', recipient: tom.address }, { kind: 'coinbase' }, { kind: 'coinbase' }],
  });
  expect(tom.history().rows).toMatchObject([{ ...row, kind: 'received', feeSompi: '0' }]);
});

test('notes that a payment under way spends count no more, but what comes back does', () => {
  const { ann, tom } = newcomer(2n * COIN, 2n * COIN, 2n * COIN, 2n * COIN);
  for (const [amount, notes] of [[3n * COIN, 3], [397_000_000n, 1]] as const) {
    ann.markSent(ann.pay(tom.address, amount));
    expect(ann.status()).toMatchObject({ notes });
  }
});

test('what the wallets have always equals what was mined and paid, whoever pays whom', () => {
  const seed = Math.floor(Math.random() * 2 ** 31);
  let state = seed;
  const random = (below: number) => (state = (state * 48_271) % 2_147_483_647) % below;
  const chain = new TestChain();
  const wallets = [1, 2, 3].map((name) => ({ wallet: new Wallet(chain, name), sompi: 0n }));

  for (let round = 0; round < 60; round += 1) {
    const miner = wallets[random(3)]!;
    const reward = BigInt(random(40)) * COIN;
    const income = [{ to: miner, amount: reward }];
    const payments = [];
    for (const payer of wallets) {
      if (random(2) || payer.sompi < 2n * COIN) continue;
      const payee = wallets[random(3)]!;
      const amount = BigInt(1 + random(Number(payer.sompi / 4n)));
      const payment = payer.wallet.pay(payee.wallet.address, amount, 'x'.repeat(random(9)), { recoverable: random(2) === 0 });
      payer.sompi -= amount + BigInt(payment.fee);
      income.push({ to: payee, amount });
      payments.push(paymentIn(payment));
    }
    chain.add({ to: miner.wallet.self, value: reward, payments });
    for (const { to, amount } of income) to.sompi += amount;
    for (const { wallet, sompi } of wallets) {
      wallet.follow();
      expect(wallet.balance(), `seed ${seed}, round ${round}`).toBe(sompi);
      if (random(5) === 0) wallet.engine = engines.Engine.restore(wallet.fvk, wallet.engine.checkpoint());
    }
  }
  for (const { wallet, sompi } of wallets) {
    const booked = wallet.history(10_000).rows.map((row) =>
      row.kind === 'sent' ? -BigInt(row.amountSompi) - BigInt(row.feeSompi) : BigInt(row.amountSompi),
    );
    expect(booked.reduce((sum, value) => sum + value, 0n), `history, seed ${seed}`).toBe(sompi);
  }
});

test('a private send tells its sender the sum only', () => {
  const { chain, ann, tom } = newcomer(20n * COIN);
  chain.add({ payments: [paymentIn(ann.pay(tom.address, COIN, 'secret', { recoverable: false }))] });
  const [row] = ann.follow().history().rows;
  expect(row).toMatchObject({ kind: 'sent', amountSompi: '100000000', feeSompi: '3000000' });
  expect(row).not.toHaveProperty('recipient');
  expect(row).not.toHaveProperty('memo');
});

test('waiting payments show before a block has them: to this wallet, and from it on another device', () => {
  const { ann, tom } = newcomer(20n * COIN);
  const payment = ann.pay(tom.address, COIN);
  const mempool = JSON.stringify([toHex(paymentIn(payment))]);
  tom.engine.set_mempool(mempool);
  expect(tom.status()).toMatchObject({ balance_sompi: '0', pending_in_sompi: '100000000' });
  ann.engine.set_mempool(mempool);
  expect(ann.status()).toMatchObject({ pending_out_sompi: '103000000', pending_in_sompi: '0' });
  expect(() => ann.pay(tom.address, COIN)).toThrow('insufficient matured funds');
});

test('a payment that no block takes gives its coins back after an hour', () => {
  const { chain, ann, tom } = newcomer(20n * COIN);
  ann.markSent(ann.pay(tom.address, COIN));
  chain.addMany(3_599);
  expect(ann.follow().status().pending_out_sompi).toBe('103000000');
  chain.add();
  expect(ann.follow().status().pending_out_sompi).toBe('0');
  expect(ann.pay(tom.address, COIN).positions).toHaveLength(1);
});

describe('which notes are spent', () => {
  const dust = FEE - 1n;
  test.for<[string, bigint[], PaymentOptions & { partial?: boolean; self?: boolean }, bigint, bigint[]]>([
    ['the smallest that is enough', [9n * COIN, 5n * COIN, 3n * COIN], {}, 4n * COIN, [5n * COIN]],
    ['else the largest first', [2n * COIN, 3n * COIN, COIN, dust], {}, 4n * COIN, [3n * COIN, 2n * COIN]],
    ['the small ones in a merge, without dust', [9n * COIN, COIN, dust, 2n * COIN], { self: true }, 2n * COIN, [COIN, 2n * COIN]],
    ['all in a consolidation, without dust', [2n * COIN, dust, COIN], { consolidate: true }, 3n * COIN - FEE, [COIN, 2n * COIN]],
    ['as many as fit, when the rest may follow', Array(50).fill(COIN), { partial: true }, 45n * COIN, Array(38).fill(COIN)],
  ])('%s', ([, values, { self, ...options }, amount, spent]) => {
    const { ann, tom } = newcomer(...values);
    const payees = options.consolidate ? [] : [{ to: self ? ann.address : tom.address, amount_sompi: String(amount) }];
    const draft = JSON.parse(ann.engine.draft_payment(JSON.stringify(payees), JSON.stringify(options))) as DraftedPayment;
    expect(draft.spend_auth.map((note) => BigInt(note.amount_sompi))).toEqual(spent);
    expect(BigInt(draft.amount_sompi) + BigInt(draft.remaining_sompi)).toBe(amount);
  });

  test.for<[string, bigint[], bigint]>([
    ['insufficient matured funds', [COIN], COIN],
    ['insufficient matured funds', [], COIN],
    ['needs more than 38 input notes', Array(50).fill(COIN), 40n * COIN],
    ['below the minimum network fee', [FEE - 1n], 1n],
  ])('"%s" is said of %o', ([text, values, amount]) => {
    const { ann, tom } = newcomer(...values);
    expect(() => ann.pay(tom.address, amount)).toThrow(text);
  });

  test('none, for nobody, with another key, or before anything is settled', () => {
    const { chain, ann, tom } = newcomer(COIN);
    expect(() => ann.pay('vesh:nobody', 1n)).toThrow('invalid recipient address');
    expect(() => ann.pay(addressOf(tom.self, 'testnet'), 1n)).toThrow('invalid recipient address');
    expect(() => ann.engine.prepare_send(tom.key, tom.address, 1n, '')).toThrow('belongs to another wallet');
    const fresh = new engines.Engine(ann.fvk, JSON.stringify(chain.records[0]), 0n);
    expect(() => fresh.prepare_send(ann.key, tom.address, 1n, '')).toThrow('has not established a matured anchor');
  });
});

describe('the road along the chain', () => {
  test('a page that does not follow changes nothing', () => {
    const { chain, ann } = newcomer(COIN);
    chain.drop(1);
    chain.add();
    chain.add({ to: ann.self, value: COIN });
    const before = ann.status();
    expect(() => ann.engine.ingest_page(chain.pageAfter(ann.engine.low()))).toThrow('reorged');
    expect(() => ann.engine.ingest_page(chain.pageAfter(chain.records[1]!.block))).toThrow('reorged');
    expect(() => ann.engine.ingest_page(chain.pageAfter(ann.engine.low()).subarray(0, 40))).toThrow('too early');
    expect(ann.status()).toEqual(before);
  });

  test('the margin is reached 10 blocks below the tip, and by an empty page', () => {
    const { chain, tom } = newcomer();
    chain.addMany(30);
    const margin = (count: number) =>
      (JSON.parse(tom.engine.ingest_page(chain.pageAfter(tom.engine.low(), count))) as { at_margin: boolean }).at_margin;
    expect([margin(19), margin(1), margin(10), margin(10)]).toEqual([false, true, true, true]);
  });

  test('a page can be read in part, and asked for its blocks', () => {
    const { chain, tom } = newcomer();
    chain.addMany(5);
    const [stop, last] = [chain.records[3]!.block, chain.records[5]!.block];
    const page = chain.pageAfter(tom.engine.low());
    expect(JSON.parse(engines.page_cursor(page))).toEqual({ last, count: 5, reorged: false });
    expect([engines.page_index_of(page, stop), engines.page_index_of(page, 'ff')]).toEqual([2, -1]);
    tom.engine.ingest_page_until(page, stop);
    expect([tom.engine.low(), tom.engine.scanned()]).toEqual([stop, 3n]);
  });

  test('a chain file must begin where the wallet stands and end where its list says', () => {
    const { chain, tom } = newcomer();
    chain.addMany(9);
    const end = chain.records.at(-1)!;
    const segment = chain.pageAfter(tom.engine.low());
    const ingest = (from: string, to: object) => () => tom.engine.ingest_segment(segment, 0n, from, JSON.stringify(to));
    expect(ingest(end.block, end)).toThrow('does not continue');
    expect(ingest(tom.engine.low(), { ...end, leaf: end.block })).toThrow('does not end where');
    expect(tom.engine.scanned()).toBe(0n);
    ingest(tom.engine.low(), end)();
    expect(JSON.parse(tom.engine.tip_frontier())).toEqual(end);
  });

  test('blocks below the birthday only grow the tree', () => {
    const { chain, ann } = newcomer(COIN, COIN, COIN);
    ann.engine = new engines.Engine(ann.fvk, JSON.stringify(chain.records[0]), 3n);
    expect(ann.follow().balance()).toBe(COIN);
    expect(JSON.parse(ann.engine.tip_frontier())).toEqual(chain.records.at(-1));
  });

  test('the anchor says how long young notes must wait', () => {
    const { chain, ann } = newcomer(COIN);
    chain.addMany(4);
    chain.add({ to: ann.self, value: COIN });
    ann.follow().engine.set_anchor(JSON.stringify(chain.records[3]));
    expect(JSON.parse(ann.engine.anchor_debug()) as AnchorDebug).toEqual({ tree: 7, anchor: 4, unmatured_needs: 3 });
    expect(ann.status()).toMatchObject({ spendable_sompi: '100000000', maturing_sompi: '100000000' });
  });
});

describe('a saved scan', () => {
  test('goes on where it was, with its payments under way', () => {
    const { ann, tom } = newcomer(20n * COIN);
    ann.markSent(ann.pay(tom.address, COIN));
    const again = engines.Engine.restore(ann.fvk, ann.engine.checkpoint());
    expect([again.status(), again.low(), again.scanned(), again.history(9, 0)]).toEqual([
      ann.engine.status(),
      ann.engine.low(),
      ann.engine.scanned(),
      ann.engine.history(9, 0),
    ]);
    expect(() => engines.Engine.restore(tom.fvk, ann.engine.checkpoint())).toThrow('belongs to another wallet');
  });

  test('of a wallet service is adopted only on the same chain, and its payments stay marked as told by it', () => {
    const { chain, ann } = newcomer(20n * COIN);
    const receipt = ann.engine.checkpoint();
    const adopt = (record: object) => engines.Engine.adopt_receipt(ann.fvk, receipt, JSON.stringify(record), 0n);
    expect(() => adopt(chain.records[0]!)).toThrow('does not match the chain');

    const { rows } = ann.history();
    ann.engine = adopt(chain.records.at(-1)!);
    expect(ann.history().rows).toEqual(rows.map((row) => ({ ...row, fromService: true })));
    chain.add({ to: ann.self, value: COIN });
    ann.follow().engine = engines.Engine.restore(ann.fvk, ann.engine.checkpoint());
    expect(ann.history().rows.map(({ fromService }) => fromService)).toEqual([undefined, true]);
  });
});

test('key exchanges on a shared board are those made one by one', () => {
  const secret = hash('secret');
  const keys = Array.from({ length: 50 }, (_, index) => hash('key', u32(index)));
  const take = (exchanges: Iterator<Uint8Array>) => keys.map(() => toHex(exchanges.next().value as Uint8Array));
  const smallBoard = newExchangeBoard(20);
  expect(take(exchangeOn(smallBoard, 0)(secret, keys))).toEqual(take(exchangeHere(secret, keys)));
});
