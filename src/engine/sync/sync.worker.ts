// The sync worker's file. Under other names it is one of the threads that help with a long scan, so that all of them share
// one copy of the code: "pool" exchanges keys, "downloads" fetches the chain.
import { ledgerReady } from '../../ledger/bytes';
import { type ExchangeBoard, serveExchanges } from '../keyExchange';
import type { FromWorker, ToWorker } from '../workerMessages';
import { downloadsOn, serveDownloads } from './downloadThread';
import { exchangePool, type PoolThread } from './exchangePool';
import { WalletScan } from './walletScan';

const worker = globalThis as unknown as DedicatedWorkerGlobalScope;
let scan: Promise<WalletScan> | undefined;

const roles: Record<string, (event: MessageEvent) => Promise<void>> = {
  pool: serveBoard,
  downloads: serveDownloads((said, moved) => worker.postMessage(said, moved)),
};
const work = roles[worker.name] ?? hear;
// Whoever has started it hears of a failure.
worker.onmessage = (event) => void work(event).catch(reportError);

async function serveBoard({ data: board }: MessageEvent<ExchangeBoard>): Promise<void> {
  await ledgerReady;
  serveExchanges(board, () => worker.postMessage('ready'));
}

async function hear({ data: message }: MessageEvent<ToWorker>): Promise<void> {
  if (message.type !== 'start') {
    await (await scan)?.answer(message);
    return;
  }
  const downloads = downloadsOn(newThread('downloads'));
  scan = ledgerReady.then(() => {
    // Threads need shared memory, which only isolated pages get.
    const pool = worker.crossOriginIsolated && { pool: exchangePool(startThread) };
    const post = (said: FromWorker) => worker.postMessage(said);
    return new WalletScan(message, { post, signal: new AbortController().signal, downloads, ...pool });
  });
  await (await scan).run();
}

/** Its errors end here: the page would take them for this worker's. */
function newThread(name: string): Worker {
  const thread = new Worker(worker.location.href, { type: 'module', name });
  thread.addEventListener('error', (event) => event.preventDefault());
  return thread;
}

function startThread(board: ExchangeBoard): PoolThread {
  const thread = newThread('pool');
  thread.postMessage(board);
  return {
    ready: new Promise((done, fail) => {
      thread.onmessage = () => done();
      thread.onerror = fail;
    }),
    end: () => thread.terminate(),
  };
}
