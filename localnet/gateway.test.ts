import { expect, test } from 'vitest';
import { engineModule } from '../src/engine/scanEngine';
import { fromHex, ledgerReady, toHex } from '../src/ledger/bytes';
import type { Segment } from '../src/ledger/chain';
import { addressOf, viewKeyHex, viewKeyOf } from '../src/ledger/keys';
import { verifierKey } from '../src/ledger/proof';
import type { TreeRecord } from '../src/ledger/tree';
import { testNetwork } from './testNetwork';

await ledgerReady;
const secret = new Uint8Array(32).fill(7);
const module = engineModule({ networkKey: toHex(verifierKey(secret)) });
const { browser, shop, control } = await testNetwork({ secret, firstBlocks: 4_100, fileBlocks: 500 });

const get = (path: string) => fetch(browser + path);
const json = async <Answer>(path: string) => (await (await get(path)).json()) as Answer;
const bytes = async (path: string) => new Uint8Array(await (await get(path)).arrayBuffer());

test('a wallet in a browser reads files, then pages, and pays through the gateway', async () => {
  const key = new Uint8Array(32).fill(9);
  const self = addressOf(viewKeyOf(key).self, 'mainnet');
  await control('pay', { to: self, amounts: ['2000000000'] });
  await control('blocks', { count: 1_500 });

  const manifest = await (await get('/shielded-chain/manifest-v2.json')).text();
  const { segments } = JSON.parse(module.verify_manifest(manifest)) as { segments: [Segment] };
  expect(segments).toHaveLength(1);
  const [{ file, from, to, sha256, bytes: length }] = segments;
  const segment = await bytes(`/shielded-chain/${file}`);
  expect(await module.segment_matches(segment, sha256, BigInt(length))).toBe(true);

  const engine = new module.Engine(viewKeyHex(viewKeyOf(key)), JSON.stringify(from), 0n);
  engine.ingest_segment(segment, 0n, from.block, JSON.stringify(to));
  while (!JSON.parse(engine.ingest_page(await bytes(`/chain-gateway/blocks?after=${engine.low()}&limit=1000`))).at_margin);
  expect(JSON.parse(engine.tip_frontier())).toEqual(await json(`/chain-gateway/tree?block=${engine.low()}`));

  const { virtual_daa_score: tip } = await json<{ virtual_daa_score: number }>('/chain-gateway/tip');
  const anchor = await json<TreeRecord>(`/chain-gateway/tree?below=${tip - 1_000}`);
  expect(anchor.daa).toBe(tip - 1_001);
  engine.set_anchor(JSON.stringify(anchor));
  const { bundle_hex, txid } = JSON.parse(engine.prepare_send(toHex(key), shop, 500_000_000n, 'Tea'));
  const submit = () => fetch(`${browser}/chain-gateway/submit`, { method: 'POST', body: fromHex(bundle_hex) as BodyInit });
  expect(await (await submit()).json()).toEqual({ txid });
  expect(await (await submit()).json()).toEqual({ txid });

  const waiting = await json<string[]>('/chain-gateway/mempool');
  expect(waiting.some((payment) => bundle_hex.startsWith(payment))).toBe(true);
  engine.set_mempool(JSON.stringify(waiting));
  expect(JSON.parse(engine.status())).toMatchObject({ pending_out_sompi: '503000000', balance_sompi: '2000000000' });
});

test('a page that follows no block of the chain says so', async () => {
  const page = await bytes(`/chain-gateway/blocks?after=${'ab'.repeat(32)}&limit=1000`);
  expect(JSON.parse(module.page_cursor(page))).toMatchObject({ reorged: true, count: 0 });
  expect((await get(`/chain-gateway/tree?block=${'ab'.repeat(32)}`)).status).toBe(404);
});

test('a refused payment comes with a plain reason', async () => {
  const answer = await fetch(`${browser}/chain-gateway/submit`, { method: 'POST', body: 'nonsense' });
  expect([answer.status, await answer.text()]).toEqual([409, expect.stringMatching(/^rejected transaction/)]);
});

test('no chain file holds blocks that were taken back', async () => {
  const files = async () => (await (await get('/shielded-chain/manifest-v2.json')).text()).match(/\d+\.chain/g);
  expect(await files()).toEqual(['0.chain']);
  await control('takeBack', { count: 5_300 });
  expect(await files()).toBeNull();
  expect((await get('/shielded-chain/0.chain')).status).toBe(404);
});
