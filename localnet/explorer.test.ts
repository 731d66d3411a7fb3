import { expect, test } from 'vitest';
import { explorerApi } from '../src/explorer/explorerApi';
import { settings } from '../src/platform/settings';
import { testNetwork } from './testNetwork';
import { TestWallet } from './testWallet';

const VESH = 100_000_000n;
const { browser, control } = await testNetwork({ firstBlocks: 2_000 });
settings.explorer = `${browser}/chain`;

test('a payment is found in its block, and counted', async () => {
  const open = () => new TestWallet(`${browser}/daemon`).open();
  const [ann, ben] = await Promise.all([open(), open()]);
  const before = { pool: await explorerApi.shieldedPool(), supply: await explorerApi.coinSupply() };
  const { txid } = await ann.pay(ben.address, VESH);
  expect(await explorerApi.transaction(txid)).toMatchObject({ is_accepted: false, confirmations: 0, accepting_block_hash: '' });

  await control('blocks', { count: 3 });
  const payment = await explorerApi.transaction(txid);
  expect(payment).toMatchObject({ is_accepted: true, confirmations: 3, mass: 1_407 });
  const block = await explorerApi.block(payment.accepting_block_hash);
  expect(block.transactionIds).toEqual([expect.stringMatching(/^[0-9a-f]{64}$/), txid]);
  expect(await explorerApi.transaction(block.transactionIds[0]!)).toMatchObject({ is_accepted: true, confirmations: 3 });
  const parent = await explorerApi.block(block.selectedParentHash);
  expect(Number(parent.blueScore)).toBe(Number(block.blueScore) - 1);

  const recent = await explorerApi.recentBlocks();
  expect(recent[2]).toMatchObject({ block_hash: payment.accepting_block_hash, txCount: 2 });
  const pool = await explorerApi.shieldedPool();
  expect([pool!.noteCount! - before.pool!.noteCount!, pool!.nullifierCount! - before.pool!.nullifierCount!]).toEqual([5, 1]);
  // Nobody mines, so nobody gets the fee.
  const { circulatingSupply } = (await explorerApi.coinSupply())!;
  expect(BigInt(before.supply!.circulatingSupply!) - BigInt(circulatingSupply!)).toBe(3_000_000n);
  await expect(explorerApi.block('ab')).rejects.toThrow('There is no such block.');
});

test('tests choose how many nodes are on the map', async () => {
  expect((await explorerApi.nodes()).totals).toEqual({ nodes: 23, countries: 15 });
  await control('peers', { count: 5 });
  expect((await explorerApi.nodes()).totals).toEqual({ nodes: 5, countries: 2 });
  expect(await explorerApi.network()).toEqual({ connectedPeers: 4 });
});
