import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { sha256 } from '@noble/hashes/sha2.js';
import { beforeAll, describe, expect, test } from 'vitest';
import { type Bytes, concat, fromHex, hash, ledgerReady, Reader, toHex, u32, u64, u8 } from './bytes';
import { blockBytes, blockHash, coinbase, newMiner, pageBytes, readManifest, readPage, signManifest } from './chain';
import { estimateFeeSompi, FEE_CAP_SOMPI, feeForInputs, FULL_TX_FEE_SOMPI } from './fees';
import {
  accountKey,
  addressOf,
  isPhrase,
  newPhrase,
  readAddress,
  readViewKey,
  signAsOwner,
  signMessage,
  spendKey,
  verifyMessage,
  viewKeyHex,
  viewKeyOf,
} from './keys';
import {
  commitmentOf,
  exchange,
  type Note,
  nullifierOf,
  openCopy,
  openMemo,
  openOutput,
  outputKeys,
  sealCopy,
  sealOutput,
} from './notes';
import { type Draft, draftPayment, type Order, type Payee, paymentId, readDraft, readPayment, signPayment, spendHash } from './payment';
import { prove, verifierKey, verify } from './proof';
import { Frontier, TreeStore } from './tree';
import vectors from './vectors.json';

beforeAll(() => ledgerReady);

const PHRASE = `${'abandon '.repeat(11)}about`;
const SECRET = new Uint8Array(32).fill(7);
const account = (index: number) => viewKeyOf(accountKey(PHRASE, index));

describe('published vectors', () => {
  test('keys and addresses', () => {
    const key = accountKey(PHRASE, 0);
    const view = viewKeyOf(key);
    expect(toHex(key)).toBe(vectors.account0.key);
    expect(viewKeyHex(view)).toBe(vectors.account0.viewKey);
    expect([toHex(view.self.box), toHex(view.self.tag)]).toEqual([vectors.account0.box, vectors.account0.tag]);
    expect(addressOf(view.self, 'mainnet')).toBe(vectors.account0.mainnet);
    expect(addressOf(view.self, 'testnet')).toBe(vectors.account0.testnet);
    expect(signMessage(key, 'hello')).toBe(vectors.account0.viewKey + vectors.account0.hello);
    expect(toHex(accountKey(PHRASE, 1))).toBe(vectors.account1.key);
    expect(addressOf(account(1).self, 'mainnet')).toBe(vectors.account1.mainnet);
  });

  test('an output, its copy, and the note in it', () => {
    const to = account(1);
    const output = sealOutput(SECRET, 0, to.self, 125_000_000n, 'Lunch');
    const ephemeral = fromHex(vectors.output.ephemeral);
    const keys = outputKeys(exchange(readViewKey(viewKeyHex(to)).view, ephemeral), ephemeral, 0);
    expect(toHex(output.subarray(0, 32))).toBe(vectors.output.commitment);
    expect(toHex(output.subarray(32, 40))).toBe(vectors.output.value);
    expect([toHex(keys.blind), toHex(keys.memo)]).toEqual([vectors.output.blind, vectors.output.memoKey]);
    expect(toHex(sha256(output))).toBe(vectors.output.sha256);
    expect(toHex(nullifierOf(to.owner, output.subarray(0, 32)))).toBe(vectors.output.nullifier);
    const shared = exchange(SECRET, to.self.box);
    expect(toHex(sha256(sealCopy(account(0), output, shared, to.self)))).toBe(vectors.output.copySha256);
    expect(openOutput(output, keys, to.self.tag)?.value).toBe(125_000_000n);
    expect(openMemo(output, keys)).toBe('Lunch');
    expect(openOutput(output, keys, account(0).self.tag)).toBeUndefined();
  });

  test('a coinbase and its block', () => {
    const { box, tag } = account(0).self;
    const miner = { ephemeral: fromHex(vectors.output.ephemeral), shared: exchange(SECRET, box), tag };
    const paid = coinbase(miner, 5, 5_000_000_000n);
    expect(toHex(paid.commitment)).toBe(vectors.coinbase.commitment);
    const block = blockBytes(1_700_000_000_000, paid, []);
    expect(toHex(blockHash(new Uint8Array(32), block))).toBe(vectors.coinbase.block);
  });

  test.for(Object.entries(vectors.tree))('the tree with %s leaves, for wallets and for nodes', ([size, record]) => {
    const leaf = (index: number) => hash('leaf', u32(index));
    const store = new TreeStore();
    store.append(leaf(0));
    const frontier = Frontier.from(store.at(1));
    for (let index = 1; index < Number(size); index += 1) {
      store.append(leaf(index));
      frontier.append(leaf(index));
    }
    expect(store.at(Number(size))).toEqual(record);
    expect(frontier.at('', 0)).toMatchObject(record);
  });
});

test('a hash as text takes up little more than its letters', () => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  const texts: string[] = [];
  collect();
  const before = process.memoryUsage().heapUsed;
  for (let made = 0; made < 20_000; made += 1) texts.push(toHex(concat(new Uint8Array(28), u32(made))));
  collect();
  expect((process.memoryUsage().heapUsed - before) / texts.length).toBeLessThan(300);
});

test('the tree of every size is what its definition says', () => {
  const leaves = Array.from({ length: 70 }, (_, index) => hash('leaf', u32(index)));
  const root = (from: number, size: number): Bytes =>
    size === 1 ? leaves[from]! : hash('tree', root(from, size / 2), root(from + size / 2, size / 2));
  /** Left of the newest leaf stands one finished subtree for each 1 among the binary digits of its number. */
  const ommers = (newest: number) =>
    [1, 2, 4, 8, 16, 32, 64].filter((size) => newest & size).map((size) => toHex(root((newest & -size) - size, size)));
  const store = new TreeStore();
  leaves.forEach((leaf, index) => {
    const before = index > 0 && Frontier.from(store.at(index));
    store.append(leaf);
    const record = { size: index + 1, leaf: toHex(leaf), ommers: ommers(index) };
    expect(store.at(index + 1)).toEqual(record);
    if (!before) return;
    before.append(leaf);
    expect(before.at('', 0)).toMatchObject(record);
  });
});

test('a node that forgets leaves has the tree it had before them', () => {
  const store = new TreeStore();
  const records = Array.from({ length: 40 }, (_, index) => {
    store.append(hash('leaf', u32(index)));
    return store.at(index + 1);
  });
  for (const size of [33, 32, 17, 1]) {
    store.cut(size);
    expect(store.at(size)).toEqual(records[size - 1]);
  }
  store.append(hash('leaf', u32(1)));
  expect(store.at(2)).toEqual(records[1]);
});

test.for([
  [0, 1_855_400, 3_000_000],
  [3, 2_486_600, 3_000_000],
  [4, 3_117_800, 3_117_800],
  [38, 24_578_600, 24_578_600],
])('%d notes cost an estimated %d, so a fee of %d sompi', ([notes, estimate, fee]) => {
  expect([estimateFeeSompi(notes!), feeForInputs(notes!)]).toEqual([estimate, fee]);
  expect([FEE_CAP_SOMPI, FULL_TX_FEE_SOMPI]).toEqual([49_157_200, 24_578_600]);
});

describe('texts that people bring', () => {
  test('a phrase may have capitals and extra blanks; a key serves as well', () => {
    const key = accountKey(PHRASE, 0);
    expect(spendKey(`  ${PHRASE.toUpperCase().replaceAll(' ', '\n ')} `)).toEqual(key);
    expect(spendKey(toHex(key).toUpperCase())).toEqual(key);
    expect(isPhrase(newPhrase())).toBe(true);
    expect(isPhrase(PHRASE.replace('about', 'abandon'))).toBe(false);
  });

  test('an address with one letter changed is refused, whichever it is', () => {
    const address = vectors.account0.mainnet;
    expect(readAddress(` ${address.replace('vesh:', 'torvane:').toUpperCase()} `).network).toBe('mainnet');
    for (let at = 'vesh:'.length; at < address.length; at += 1) {
      const letter = address[at] === 'q' ? 'p' : 'q';
      expect(() => readAddress(address.slice(0, at) + letter + address.slice(at + 1))).toThrow('not a valid address');
    }
    expect(() => readAddress(vectors.account0.testnet.replace('veshtest:', 'vesh:'))).toThrow('not a valid address');
  });

  test.for<[string, () => unknown]>([
    ['a key', () => spendKey('5ecre7'.repeat(11))],
    ['a phrase', () => spendKey('5ecre7 '.repeat(12))],
    ['a viewing key', () => readViewKey('5ecre7'.repeat(32))],
    ['a viewing key with a wrong digit', () => readViewKey(vectors.account0.viewKey.replace('c9', 'ca'))],
    ['a signature', () => verifyMessage(vectors.account0.mainnet, 'hello', '5ecre7'.repeat(50))],
  ])('the error about %s does not show it', ([, read]) => {
    expect(read).toThrow(/^(?!.*(5ecre7|ca0737))/);
  });

  test('a signature speaks for its own text and signer only', () => {
    const signature = vectors.account0.viewKey + vectors.account0.hello;
    expect(verifyMessage(vectors.account0.mainnet, 'hello', signature)).toBe(true);
    expect(verifyMessage(vectors.account0.mainnet, 'hello ', signature)).toBe(false);
    expect(verifyMessage(vectors.account1.mainnet, 'hello', signature)).toBe(false);
  });
});

test('a scan survives what strangers write', () => {
  const { view, self } = account(0);
  const weakKeys = [new Uint8Array(32), Uint8Array.from({ length: 32 }, (_, at) => (at === 0 ? 1 : 0))];
  for (const oneTimeKey of weakKeys) {
    expect(exchange(view, oneTimeKey)).toEqual(new Uint8Array(32));
    const keys = outputKeys(exchange(view, oneTimeKey), oneTimeKey, 0);
    const rubbish = new Uint8Array(662).fill(5);
    expect([openOutput(rubbish, keys, self.tag), openMemo(rubbish, keys), openCopy(account(0), rubbish)]).toEqual([
      undefined,
      '',
      undefined,
    ]);
  }
});

describe('a payment', () => {
  const NOW = Date.now();
  const spend = () => accountKey(PHRASE, 0);
  const shop = () => addressOf(account(1).self, 'mainnet');
  const thief = () => addressOf(account(2).self, 'mainnet');
  const notes = () => [
    { value: 300_000_000n, blind: new Uint8Array(24).fill(1) },
    { value: 200_000_000n, blind: new Uint8Array(24).fill(2) },
  ];
  const FEE = 3_000_000n;
  const payee = (to: string, amount = 400_000_000n, memo = 'Order 7') => ({ to, amount_sompi: String(amount), memo });
  const make = (
    changes: { from?: number; spent?: Note[]; payees?: ReturnType<typeof payee>[]; fee?: bigint; now?: number } = {},
  ) => {
    const { from = 0, spent = notes(), payees = [payee(shop())], fee = FEE, now = NOW } = changes;
    return draftPayment(account(from), 'mainnet', spent, payees, fee, true, now);
  };
  const sameNoteTwice = () => make({ spent: [notes()[0]!, notes()[0]!] });
  const order = (): Order => ({
    network: 'mainnet',
    payees: [{ to: shop(), amount: 400_000_000n, memo: 'Order 7' }],
    maxFee: FEE,
  });
  const paymentOf = (draft: Draft) => readPayment(new Reader(fromHex(draft.bundle_hex)));
  /** The draft with some bytes of its payment replaced. */
  const patch = (draft: Draft, at: number, bytes: Bytes): Draft => ({
    ...draft,
    bundle_hex: draft.bundle_hex.slice(0, 2 * at) + toHex(bytes) + draft.bundle_hex.slice(2 * (at + bytes.length)),
  });
  const outputAt = (index: number) => 51 + 2 * 32 + index * 662;

  test.for<[string, (draft: Draft) => Draft, ((order: Order) => Order)?]>([
    ['network', (draft) => patch(draft, 0, Uint8Array.of(1))],
    ['network', (draft) => draft, (wanted) => ({ ...wanted, network: 'testnet' })],
    ['network', (draft) => draft, (wanted) => ({ ...wanted, payees: [{ to: addressOf(account(1).self, 'testnet'), amount: 1n }] })],
    ['network', (draft) => withChangeTo(draft, addressOf(account(0).self, 'testnet'))],
    ['expiry', () => make({ now: NOW + 48 * 3_600_000 })],
    ['payees', () => make({ payees: [payee(shop()), payee(thief(), 1_000n)] })],
    ['payees', () => hideSecondPayee(make({ payees: [payee(shop()), payee(thief(), 1_000n)] }))],
    ['address', () => make({ payees: [payee(thief())] })],
    ['amount', () => make({ payees: [payee(shop(), 400_000_001n)] })],
    ['memo', () => make({ payees: [payee(shop(), undefined, 'Order 8')] })],
    ['change', () => make({ from: 2 })],
    ['unreadable', (draft) => patch(draft, 17, new Uint8Array(32).fill(9))],
    ['unreadable', (draft) => patch(draft, outputAt(0), new Uint8Array(32))],
    ['unreadable', (draft) => patch(draft, outputAt(0) + 100, new Uint8Array(8))],
    ['history', lieInCopy],
    ['coins', (draft) => patch(draft, 51, new Uint8Array(32))],
    ['coins', (draft) => patch(draft, 51, paymentOf(draft).nullifiers[1]!)],
    ['coins', (draft) => ({ ...draft, spend_auth: [draft.spend_auth[0]!, draft.spend_auth[0]!] })],
    ['coins', sameNoteTwice],
    ['coins', (draft) => ({ ...draft, spend_auth: [{ ...draft.spend_auth[0]!, amount_sompi: '1' }, draft.spend_auth[1]!] })],
    ['sums', (draft) => patch(draft, 9, u64(FEE - 1n))],
    ['fee', () => make({ fee: FEE + 1n })],
  ])('is not signed: %s (%#)', ([code, spoil, change = (wanted) => wanted]) => {
    expect(() => signPayment(spend(), spoil(make()), change(order()))).toThrow(expect.objectContaining({ code }));
  });

  function disclosing(draft: Draft, payees: Payee[]): Draft {
    return { ...draft, disclosure: { ...draft.disclosure, payees } };
  }

  function withChangeTo(draft: Draft, to: string): Draft {
    const [paid, change] = draft.disclosure.payees;
    return disclosing(draft, [paid!, { ...change!, to }]);
  }

  function hideSecondPayee(draft: Draft): Draft {
    const [paid, , change] = draft.disclosure.payees;
    return disclosing(draft, [paid!, change!]);
  }

  test.for<[string, (draft: Draft) => object]>([
    ['cut off', ({ bundle_hex }) => ({ bundle_hex: bundle_hex.slice(0, -2) })],
    ['too long', ({ bundle_hex }) => ({ bundle_hex: `${bundle_hex}00` })],
    ['without disclosure', () => ({ disclosure: undefined })],
    ['without memos', ({ disclosure }) => ({
      disclosure: { ...disclosure, payees: disclosure.payees.map((one) => ({ ...one, memo: undefined })) },
    })],
    ['with more than all coins', () => ({ spend_auth: [{ amount_sompi: String(2n ** 64n), blind: '00'.repeat(24) }] })],
  ])('is not signed: a draft %s', ([, spoil]) => {
    const draft = make();
    expect(() => signPayment(spend(), { ...draft, ...spoil(draft) }, order())).toThrow('prepared a damaged payment');
  });

  test.for<[string, number, number]>([
    ['a third network', 0, 2],
    ['no note', 49, 0],
    ['39 notes', 49, 39],
    ['no change', 50, 1],
  ])('is not read with %s', ([, at, value]) => {
    const { bundle_hex } = patch(make(), at, u8(value));
    expect(() => readPayment(new Reader(fromHex(bundle_hex)))).toThrow('not a payment');
  });

  /** The sender's own copy of the first output names the thief. */
  function lieInCopy(draft: Draft): Draft {
    const output = paymentOf(draft).outputs[0]!;
    const shared = exchange(fromHex(draft.disclosure.secret), account(1).self.box);
    return patch(draft, outputAt(0) + 568, sealCopy(account(0), output, shared, account(2).self));
  }

  test('to oneself is not signed when it merges dust', () => {
    const dust = { value: 2_999_999n, blind: new Uint8Array(24).fill(3) };
    const self = addressOf(account(0).self, 'mainnet');
    const draft = make({ spent: [...notes(), dust], payees: [payee(self, 1n, '')] });
    const wanted: Order = { network: 'mainnet', payees: [{ to: self, amount: 1n }], maxFee: FEE };
    expect(() => signPayment(spend(), draft, wanted)).toThrow(expect.objectContaining({ code: 'dust' }));
  });

  const network = SECRET;
  const bundleOf = (draft: Draft) =>
    prove(draft, account(0).owner, signPayment(spend(), draft, order()), verifierKey(network));

  test('that is signed passes the verifier, reaches its recipient and stays in the history', () => {
    const draft = make();
    const bundle = bundleOf(draft);
    const { payment, spent } = verify(bundle, network);
    expect(paymentId(payment)).toEqual(paymentId(paymentOf(draft)));
    expect(spent).toHaveLength(2);
    const keys = outputKeys(exchange(account(1).view, payment.ephemeral), payment.ephemeral, 0);
    expect(openOutput(payment.outputs[0]!, keys, account(1).self.tag)?.value).toBe(400_000_000n);
    expect(openMemo(payment.outputs[0]!, keys)).toBe('Order 7');
    expect(openCopy(account(0), payment.outputs[0]!)?.to).toEqual(account(1).self);
    expect(openCopy(account(1), payment.outputs[0]!)).toBeUndefined();
    expect(payment.bytes).toHaveLength(1_407 + 32);
  });

  test('changed after signing, anywhere, is rejected', () => {
    const bundle = bundleOf(make());
    for (let at = 0; at < bundle.length; at += 7) {
      const changed = bundle.slice();
      changed[at]! ^= 1;
      expect(() => verify(changed, network), `byte ${at}`).toThrow(/^(rejected transaction: .+|below the minimum)/);
    }
    expect(() => verify(bundle.subarray(0, 900), network)).toThrow('rejected transaction');
    expect(() => verify(concat(bundle, bundle), network)).toThrow('rejected transaction');
  });

  /** A thief's own program signs whatever it is given. */
  const signBlindly = (draft: Draft, signer = 0) => {
    const commitments = readDraft(draft).notes.map((note) => commitmentOf(note, account(0).self.tag));
    return toHex(signAsOwner(accountKey(PHRASE, signer), spendHash(paymentOf(draft), commitments)));
  };

  test.for<[string, (draft: Draft) => Draft, ((draft: Draft) => string)?]>([
    ['wrong sums', (draft) => patch(draft, 9, u64(FEE + 1n))],
    ['another nullifier', (draft) => patch(draft, 51, hash('another'))],
    ['another nullifier', (draft) => ({ ...draft, spend_auth: [...draft.spend_auth].reverse() })],
    ['another commitment', (draft) => patch(draft, outputAt(1), hash('another'))],
    ['a note spent twice', sameNoteTwice],
    ['These bytes are too long', (draft) => disclosing(draft, [...draft.disclosure.payees, payee(shop())])],
    ['wrong signature', (draft) => draft, (draft) => signBlindly(draft, 1)], // somebody with the viewing key only
    ['wrong signature', (draft) => draft, () => signBlindly(make())], // of another payment
  ])('of a thief is rejected: %s (%#)', ([reason, spoil, sign = signBlindly]) => {
    const good = make();
    expect(signBlindly(good)).toBe(signPayment(spend(), good, order())); // so it fails for its own reason
    const draft = spoil(good);
    const bundle = prove(draft, account(0).owner, sign(draft), verifierKey(network));
    expect(() => verify(bundle, network)).toThrow(`rejected transaction: ${reason}`);
  });

  test('with a fee below the minimum is refused by the verifier', () => {
    expect(() => verify(bundleOf(make({ fee: FEE - 1n })), network)).toThrow(/^below the minimum network fee$/);
  });

  test.for<[string, () => unknown]>([
    ['512 bytes', () => make({ payees: [payee(shop(), 1n, 'é'.repeat(257))] })],
    ['254 recipients', () => make({ payees: Array.from({ length: 255 }, () => payee(shop(), 1n)) })],
    ['insufficient matured funds', () => make({ payees: [payee(shop(), 500_000_000n)] })],
    ['not an amount', () => make({ payees: [{ ...payee(shop()), amount_sompi: '-5' }] })],
  ])('is not drafted beyond its limits: %s', ([text, draft]) => {
    expect(draft).toThrow(text);
  });

  test('to a box that everybody could read is refused', () => {
    const open = addressOf({ box: new Uint8Array(32), tag: new Uint8Array(14) }, 'mainnet');
    expect(() => make({ payees: [payee(open)] })).toThrow('invalid recipient address');
  });
});

describe('pages and chain files', () => {
  const page = () => {
    const miner = newMiner(account(0).self);
    const blocks = [1, 2, 3].map((daa) => blockBytes(daa, coinbase(miner, daa, 50n), []));
    return pageBytes({ reorged: false, tip: 9, after: hash('block'), daa: 0, blocks });
  };

  test('are read as they were written, and refused when cut or padded', () => {
    const read = readPage(page());
    expect(read).toMatchObject({ reorged: false, tip: 9, daa: 0, count: 3 });
    expect(Array.from(read.blocks(), ({ daa, time }) => [daa, time])).toEqual([
      [1, 1],
      [2, 2],
      [3, 3],
    ]);
    const whole = page();
    for (let end = 0; end < whole.length; end += 1) {
      expect(() => [...readPage(whole.subarray(0, end)).blocks()], `${end} bytes`).toThrow('too early');
    }
    expect(() => [...readPage(concat(whole, Uint8Array.of(0))).blocks()]).toThrow('too long');
  });

  test('are listed by the network only', () => {
    const networkKey = verifierKey(SECRET);
    const manifest = signManifest([], SECRET);
    expect(readManifest(manifest, networkKey)).toEqual({ segments: [] });
    for (const forged of [manifest.replace('[]', '[1]'), manifest.slice(1), '', signManifest([], hash('thief'))]) {
      expect(() => readManifest(forged, networkKey)).toThrow('not signed by the network');
    }
  });
});
