// The sync worker of a wallet in the browser, run by the test's own process.
import 'fake-indexeddb/auto';
import type { SyncWorker } from '../src/engine/sync/workerLink';
import { WalletScan } from '../src/engine/sync/walletScan';
import type { FromWorker, ToWorker } from '../src/engine/workerMessages';

export function workerHere(): SyncWorker {
  const end = new AbortController();
  let scan: WalletScan;
  const worker: SyncWorker = {
    onmessage: null,
    onerror: null,
    terminate: () => end.abort(),
    postMessage(message: ToWorker) {
      if (message.type !== 'start') {
        void scan.answer(message);
        return;
      }
      // A worker's messages arrive later.
      const post = (data: FromWorker) =>
        void setTimeout(() => !end.signal.aborted && worker.onmessage?.call(worker as Worker, { data } as MessageEvent));
      scan = new WalletScan(message, { post, signal: end.signal, pauseMs: 500 });
      void scan.run();
    },
  };
  return worker;
}
