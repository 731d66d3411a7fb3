// The sync worker's file. Under the name "pool" it is one of the threads that help with a long scan, so that all of them
// share one copy of the code.
import { ledgerReady } from '../../ledger/bytes';
import { type ExchangeBoard, serveExchanges } from '../keyExchange';
import type { ToWorker } from '../workerMessages';
import { growingExchange, type PoolThread } from './exchangePool';
import { WalletScan } from './walletScan';

const worker = globalThis as unknown as DedicatedWorkerGlobalScope;
let scan: Promise<WalletScan> | undefined;

worker.onmessage = worker.name === 'pool' ? serveBoard : hear;

async function serveBoard({ data: board }: MessageEvent<ExchangeBoard>): Promise<void> {
  await ledgerReady;
  serveExchanges(board, () => worker.postMessage('ready'));
}

async function hear({ data: message }: MessageEvent<ToWorker>): Promise<void> {
  if (message.type !== 'start') {
    await (await scan)?.answer(message);
    return;
  }
  scan = ledgerReady.then(() => {
    // Threads need shared memory, which only isolated pages get.
    const exchange = worker.crossOriginIsolated && { exchange: growingExchange(startThread) };
    return new WalletScan(message, { post: (said) => worker.postMessage(said), signal: new AbortController().signal, ...exchange });
  });
  await (await scan).run();
}

function startThread(board: ExchangeBoard): PoolThread {
  const thread = new Worker(worker.location.href, { type: 'module', name: 'pool' });
  thread.postMessage(board);
  return {
    ready: new Promise((done, fail) => {
      thread.onmessage = () => done();
      thread.onerror = fail;
    }),
    end: () => thread.terminate(),
  };
}
