// A chain in memory for tests of the engine: no rules, only blocks.
import { type Bytes, fromHex, hash, Reader, toHex } from '../ledger/bytes';
import { blockBytes, blockHash, coinbase, newMiner, pageBytes } from '../ledger/chain';
import type { Destination } from '../ledger/keys';
import { readPayment } from '../ledger/payment';
import { type TreeRecord, TreeStore } from '../ledger/tree';

const SECOND = 1_000;

export class TestChain {
  readonly tree = new TreeStore();
  readonly records: TreeRecord[] = [];
  readonly blocks: Bytes[] = [];
  readonly #nobody = newMiner({ box: hash('box'), tag: hash('tag').subarray(0, 14) });

  constructor() {
    this.add(); // the first block pays nobody
  }

  /** Adds a block that pays `to`, and holds payments. */
  add(options: { to?: Destination; value?: bigint; payments?: readonly Bytes[] } = {}): TreeRecord {
    const { to, value = 0n, payments = [] } = options;
    const daa = this.blocks.length;
    const paid = coinbase(to ? newMiner(to) : this.#nobody, daa, value);
    const block = blockBytes(1_700_000_000_000 + daa * SECOND, paid, payments);
    this.tree.append(paid.commitment);
    for (const payment of payments) {
      for (const output of readPayment(new Reader(payment)).outputs) this.tree.append(output.subarray(0, 32));
    }
    const before = this.records.at(-1);
    const after = before ? fromHex(before.block) : new Uint8Array(32);
    this.blocks.push(block);
    this.records.push({ block: toHex(blockHash(after, block)), daa, ...this.tree.at(this.tree.size) });
    return this.records.at(-1)!;
  }

  addMany(count: number): void {
    for (let added = 0; added < count; added += 1) this.add();
  }

  /** The blocks after one, as the gateway sends them. */
  pageAfter(block: string, count = 1_000): Bytes {
    const place = this.records.findIndex((record) => record.block === block);
    const blocks = place < 0 ? [] : this.blocks.slice(place + 1, place + 1 + count);
    const after = place < 0 ? new Uint8Array(32) : fromHex(block);
    return pageBytes({ reorged: place < 0, tip: this.blocks.length - 1, after, daa: Math.max(0, place), blocks });
  }

  /** Takes blocks back, as a reorganisation does. */
  drop(count: number): void {
    this.blocks.length -= count;
    this.records.length -= count;
    this.tree.cut(this.records.at(-1)!.size);
  }
}
