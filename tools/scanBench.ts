// `npm run bench`: how fast the scan engine makes key exchanges on 1, 2, 4 and 8 threads, and what memory a long scan
// takes. The file is its own pool thread.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { exchangeHere, exchangeOn, type KeyExchange, newExchangeBoard, serveExchanges } from '../src/engine/keyExchange';
import { type Engine, engineModule } from '../src/engine/scanEngine';
import { type Bytes, concat, fromHex, hash, ledgerReady, u64, u8 } from '../src/ledger/bytes';
import { blockBytes, coinbase, newMiner, pageBytes } from '../src/ledger/chain';
import { viewKeyHex, viewKeyOf } from '../src/ledger/keys';
import { OUTPUT_BYTES } from '../src/ledger/notes';

const PAGE_BLOCKS = 1_000;
const SECONDS = 2;
const MANY_OUTPUTS = 1_000_000;
/** A coinbase, and a payment with one payee. */
const OUTPUTS_A_BLOCK = 3;
/** A pool thread keeps nothing: its rubbish may be cleared often. */
const SMALL = { maxYoungGenerationSizeMb: 2 };

await ledgerReady;
if (isMainThread) await measure();
else serveExchanges(workerData, () => parentPort!.postMessage('ready'));

async function measure(): Promise<void> {
  const blocks = strangersBlocks();
  const bare = bareRate();
  console.log(`Key exchanges a second, bare:       ${figure(bare)}`);
  let alone = 0;
  for (const threads of [1, 2, 4, 8]) {
    const [exchange, stop] = await pool(threads);
    const engine = newEngine(exchange);
    const { pages, seconds } = scanFor(SECONDS, engine, blocks);
    await stop();
    const rate = (pages * PAGE_BLOCKS) / seconds;
    alone ||= rate;
    const compared = threads === 1 ? `${Math.round((rate / bare) * 100)}% of the bare rate` : `${(rate / alone).toFixed(1)} times one thread`;
    console.log(`  while scanning on ${threads} thread${threads > 1 ? 's' : ' '}:        ${figure(rate)}   ${compared}`);
  }

  const [exchange, stop] = await pool(8);
  const engine = newEngine(exchange);
  let most = 0;
  const start = performance.now();
  for (let outputs = 0; outputs < MANY_OUTPUTS; outputs += PAGE_BLOCKS * OUTPUTS_A_BLOCK) {
    takePage(engine, blocks);
    most = Math.max(most, process.memoryUsage.rss());
  }
  const seconds = (performance.now() - start) / 1_000;
  await stop();
  console.log(`A million outputs: ${seconds.toFixed(1)} s, at most ${Math.round(most / 1_000_000)} MB`);
}

function figure(rate: number): string {
  return Math.round(rate).toLocaleString('en').padStart(7);
}

function bareRate(): number {
  const secret = randomBytes(32);
  const keys = Array.from({ length: 500 }, () => Uint8Array.from(randomBytes(32)));
  const start = performance.now();
  let made = 0;
  while (performance.now() - start < SECONDS * 1_000) made += [...exchangeHere(secret, keys)].length;
  return (made * 1_000) / (performance.now() - start);
}

/** The engine's own thread counts as one. */
async function pool(threads: number): Promise<[KeyExchange, stop: () => Promise<unknown>]> {
  if (threads === 1) return [exchangeHere, async () => {}];
  const board = newExchangeBoard();
  const file = fileURLToPath(import.meta.url);
  const workers = Array.from({ length: threads - 1 }, () => new Worker(file, { workerData: board, resourceLimits: SMALL }));
  await Promise.all(workers.map((worker) => once(worker, 'message')));
  return [exchangeOn(board, workers.length), () => Promise.all(workers.map((worker) => worker.terminate()))];
}

/** Payments between strangers look like random bytes. */
function strangersBlocks(): Bytes[] {
  const nobody = newMiner({ box: hash('box'), tag: hash('tag').subarray(0, 14) });
  return Array.from({ length: PAGE_BLOCKS }, (_, daa) => {
    const random = randomBytes(32 + 32 + 2 * OUTPUT_BYTES);
    const payment = concat(u8(0), u64(0), u64(3_000_000), random.subarray(0, 32), u8(1), u8(2), random.subarray(32));
    return blockBytes(0, coinbase(nobody, daa, 0n), [payment]);
  });
}

function newEngine(exchange: KeyExchange): Engine {
  const { Engine } = engineModule({ networkKey: '00'.repeat(32), exchange });
  const first = { block: '00'.repeat(32), daa: 0, size: 1, leaf: '00'.repeat(32), ommers: [] };
  return new Engine(viewKeyHex(viewKeyOf(Uint8Array.from(randomBytes(32)))), JSON.stringify(first), 0n);
}

function takePage(engine: Engine, blocks: Bytes[]): void {
  const daa = Number(engine.scanned());
  engine.ingest_page(pageBytes({ reorged: false, tip: daa + 1_000_000, after: fromHex(engine.low()), daa, blocks }));
}

function scanFor(seconds: number, engine: Engine, blocks: Bytes[]): { pages: number; seconds: number } {
  const start = performance.now();
  let pages = 0;
  for (; performance.now() - start < seconds * 1_000; pages += 1) takePage(engine, blocks);
  return { pages, seconds: (performance.now() - start) / 1_000 };
}
