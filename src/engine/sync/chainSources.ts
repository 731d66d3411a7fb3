// Where a wallet that runs in this browser reads the chain: mirrors with signed files of its older part, and a gateway
// for the rest. They see the browser's network address and never a key. Nothing they send is believed for its length or
// its time: each may hang, lie, or send without end.
import type { Bytes } from '../../ledger/bytes';
import type { Segment } from '../../ledger/chain';
import type { TreeRecord } from '../../ledger/tree';
import type { EngineModule } from '../scanEngine';
import type { SyncTrouble } from '../workerMessages';
import { type Downloads, downloadsHere, type Reading } from './download';

export const PAGE_BLOCKS = 1_000;
const MOST_PAGE_BYTES = 16_000_000;
const MOST_LIST_BYTES = 32_000_000;
/** For answers of a few lines. */
const SHORT = { most: 100_000, stuckMs: 10_000 };

export interface ChainAddresses {
  /** Mirrors, in the order to try them. */
  files: readonly string[];
  gateway: string;
}

/** A source gave nothing, or something else than it was asked for. */
export class SourceError extends Error {
  override readonly name = 'SourceError';
  readonly trouble: SyncTrouble;

  constructor(trouble: SyncTrouble, cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
    this.trouble = trouble;
  }
}

type Checks = Pick<EngineModule, 'verify_manifest'>;

/** Lives as long as one run of the sync: the next one gives every mirror another chance. */
export class ChainSources {
  readonly #addresses: ChainAddresses;
  readonly #checks: Checks;
  readonly #signal: AbortSignal;
  /** For chain files and blocks. */
  readonly #downloads: Downloads;
  readonly #failed = new Set<string>();

  constructor(addresses: ChainAddresses, checks: Checks, signal: AbortSignal, downloads = downloadsHere) {
    this.#addresses = addresses;
    this.#checks = checks;
    this.#signal = signal;
    this.#downloads = downloads;
  }

  /** Gives the memory of a chain file or a page back: nobody may use these bytes any more. */
  release(bytes: Bytes): void {
    this.#downloads.release(bytes);
  }

  // --- Mirrors

  manifest(): Promise<{ segments: Segment[]; bytes: number }> {
    const signal = this.#signal;
    return this.#fromMirrors(async (base) => {
      const text = textOf(await downloadsHere.download(`${base}/manifest-v2.json`, { most: MOST_LIST_BYTES, cache: 'no-cache' }, { signal }));
      const { segments } = JSON.parse(this.#checks.verify_manifest(text)) as { segments: Segment[] };
      return { segments, bytes: text.length };
    });
  }

  /** Gives only bytes that the network has signed for. `onBytes` hears how many have come. Release them after use. */
  segment({ file, sha256, bytes }: Segment, onBytes: (count: number) => void): Promise<Bytes> {
    const signal = this.#signal;
    return this.#fromMirrors((base) => {
      onBytes(0);
      return this.#downloads.download(`${base}/${file}`, { most: bytes, sha256 }, { signal, onBytes });
    });
  }

  /** A mirror that failed once is not asked again. */
  async #fromMirrors<Result>(ask: (base: string) => Promise<Result>): Promise<Result> {
    let last: unknown = new Error('no chain-file mirror is reachable');
    for (const base of this.#addresses.files) {
      if (this.#failed.has(base)) continue;
      try {
        return await ask(base);
      } catch (error) {
        this.#failed.add(base);
        last = error;
      }
    }
    throw new SourceError('files', last);
  }

  // --- Gateway

  tip = () => gatewayTip(this.#addresses.gateway, this.#signal);

  treeAt(block: string): Promise<TreeRecord> {
    return this.#tree(`block=${encodeURIComponent(block)}`);
  }

  /** After the last block below a score. */
  treeBelow(daa: number): Promise<TreeRecord> {
    return this.#tree(`below=${daa}`);
  }

  async #tree(query: string): Promise<TreeRecord> {
    const record = recordIn(await this.#gateway(`/tree?${query}`, SHORT));
    if (typeof record.block !== 'string' || !isScore(record.daa) || !isScore(record.size)) {
      throw new SourceError('gateway', 'the gateway gives no record of the tree');
    }
    return record as unknown as TreeRecord;
  }

  /** The blocks after one, in the engine's own form. Release them after use. */
  page(after: string): Promise<Bytes> {
    const path = `/blocks?after=${encodeURIComponent(after)}&limit=${PAGE_BLOCKS}`;
    return askGateway(this.#addresses.gateway, path, { most: MOST_PAGE_BYTES }, this.#signal, this.#downloads);
  }

  /** Payments that wait, as the engine reads them. */
  async mempool(): Promise<string> {
    const text = textOf(await this.#gateway('/mempool', { ...SHORT, most: MOST_LIST_BYTES }));
    if (!text.trimStart().startsWith('[')) throw new SourceError('gateway', 'the gateway gives no list of payments');
    return text;
  }

  #gateway(path: string, reading: Reading): Promise<Bytes> {
    return askGateway(this.#addresses.gateway, path, reading, this.#signal);
  }
}

/** DAA score of the newest block. */
export async function gatewayTip(gateway: string, signal?: AbortSignal): Promise<number> {
  const { virtual_daa_score: tip } = recordIn(await askGateway(gateway, '/tip', SHORT, signal));
  if (!isScore(tip)) throw new SourceError('gateway', 'the gateway names no tip');
  return tip;
}

async function askGateway(gateway: string, path: string, reading: Reading, signal?: AbortSignal, { download } = downloadsHere): Promise<Bytes> {
  try {
    return await download(gateway + path, { ...reading, cache: 'no-store' }, signal && { signal });
  } catch (error) {
    throw new SourceError('gateway', error);
  }
}

function textOf(bytes: Bytes): string {
  const text = new TextDecoder().decode(bytes);
  downloadsHere.release(bytes);
  return text;
}

function recordIn(bytes: Bytes): Record<string, unknown> {
  try {
    return { ...JSON.parse(textOf(bytes)) };
  } catch {
    return {}; // a web page, perhaps: its reader misses everything
  }
}

const isScore = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
