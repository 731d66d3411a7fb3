// Blocks, and how they travel: in pages from the gateway and in signed files.
import sodium from 'libsodium-wrappers';
import { type Bytes, concat, fromHex, hash, Reader, toHex, u16, u32, u64, u8 } from './bytes';
import type { Destination } from './keys';
import { commitmentOf, exchange, outputKeys } from './notes';
import { type Payment, readPayment } from './payment';
import type { TreeRecord } from './tree';

/** What a block pays its miner: a note with a public value. */
export interface Coinbase {
  value: bigint;
  ephemeral: Bytes;
  commitment: Bytes;
}

/** A one-time key that serves for many blocks, so that scanning them is quick. */
export interface Miner {
  ephemeral: Bytes;
  shared: Bytes;
  tag: Bytes;
}

export interface Block {
  hash: Bytes;
  daa: number;
  /** Milliseconds. */
  time: number;
  coinbase: Coinbase;
  payments: Payment[];
}

export interface Page {
  /** The block asked for is not on the chain; the page is empty. */
  reorged: boolean;
  tip: number;
  /** Hash and score of the block before the first one. */
  after: Bytes;
  daa: number;
  blocks: Bytes[];
}

/** One chain file: a page of many blocks. */
export interface Segment {
  index: number;
  file: string;
  sha256: string;
  bytes: number;
  from: TreeRecord;
  to: TreeRecord;
}

export function newMiner({ box, tag }: Destination): Miner {
  const secret = sodium.randombytes_buf(32);
  return { ephemeral: sodium.crypto_scalarmult_base(secret), shared: exchange(secret, box), tag };
}

export function coinbase({ ephemeral, shared, tag }: Miner, daa: number, value: bigint): Coinbase {
  const { blind } = outputKeys(shared, ephemeral, daa);
  return { value, ephemeral, commitment: commitmentOf({ value, blind }, tag) };
}

export function blockBytes(time: number, { value, ephemeral, commitment }: Coinbase, payments: readonly Bytes[]): Bytes {
  return concat(u64(time), u64(value), ephemeral, commitment, u16(payments.length), ...payments);
}

export function blockHash(after: Bytes, block: Bytes): Bytes {
  return hash('block', after, block);
}

export function pageBytes({ reorged, tip, after, daa, blocks }: Page): Bytes {
  return concat(u8(reorged ? 1 : 0), u64(tip), after, u64(daa), u32(blocks.length), ...blocks);
}

/** The blocks are read one by one; damaged ones fail then. */
export function readPage(bytes: Bytes): Omit<Page, 'blocks'> & { count: number; blocks: () => Iterable<Block> } {
  const head = new Reader(bytes);
  const reorged = head.u8() === 1;
  const tip = Number(head.u64());
  const after = head.take(32);
  const daa = Number(head.u64());
  const count = head.u32();
  const start = head.at;

  function* blocks(): Generator<Block> {
    const reader = new Reader(bytes);
    reader.at = start;
    let before = after;
    for (let place = 1; place <= count; place += 1) {
      const block = readBlock(reader, before, daa + place);
      before = block.hash;
      yield block;
    }
    reader.end();
  }
  return { reorged, tip, after, daa, count, blocks };
}

export function readBlock(reader: Reader, after: Bytes, daa: number): Block {
  const from = reader.at;
  const time = Number(reader.u64());
  const paid = { value: reader.u64(), ephemeral: reader.take(32), commitment: reader.take(32) };
  const payments = Array.from({ length: reader.u16() }, () => readPayment(reader));
  return { hash: blockHash(after, reader.between(from, reader.at)), daa, time, coinbase: paid, payments };
}

/** The list of chain files, signed by the network. */
export function signManifest(segments: readonly Segment[], networkSecret: Bytes): string {
  const text = JSON.stringify({ segments });
  const { privateKey } = sodium.crypto_sign_seed_keypair(networkSecret);
  return `${toHex(sodium.crypto_sign_detached(manifestHash(text), privateKey))}\n${text}`;
}

export function readManifest(manifest: string, networkKey: Bytes): { segments: Segment[] } {
  const [, signature, text = ''] = /^([0-9a-f]{128})\n(.*)$/s.exec(manifest) ?? [];
  if (!signature || !sodium.crypto_sign_verify_detached(fromHex(signature), manifestHash(text), networkKey)) {
    throw new Error('This list of chain files is not signed by the network.');
  }
  return JSON.parse(text) as { segments: Segment[] };
}

const manifestHash = (text: string) => hash('manifest', sodium.from_string(text));
