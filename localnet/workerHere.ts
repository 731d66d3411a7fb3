// The sync worker of a wallet in the browser, run by the test's own process.
import 'fake-indexeddb/auto';
import { onTestFinished } from 'vitest';
import { plugBrowserWallet } from '../src/connection/browserWallet';
import { Driver } from '../src/engine/sync/driver';
import type { SyncWorker } from '../src/engine/sync/workerLink';
import { WalletScan } from '../src/engine/sync/walletScan';
import type { FromWorker, ToWorker } from '../src/engine/workerMessages';
import { toHex } from '../src/ledger/bytes';
import { verifierKey } from '../src/ledger/proof';
import { settings } from '../src/platform/settings';
import { TEST_SECRET } from './testNetwork';
import type { TestWallet } from './testWallet';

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

/** Until the test ends, this wallet reads the chain itself, all the way from the transport to the sync worker. */
export async function readInBrowser(network: string, wallet: TestWallet): Promise<Driver> {
  Object.assign(settings, {
    chainGateway: `${network}/chain-gateway`,
    chainMirrors: [`${network}/shielded-chain`],
    networkKey: toHex(verifierKey(TEST_SECRET)),
  });
  const driver = new Driver(workerHere);
  const parts = ['status', 'history', 'prepare', 'submit'] as const;
  const asked = Object.fromEntries(parts.map((name) => [name, (driver[name] as () => unknown).bind(driver)]));
  plugBrowserWallet({ isOn: () => true, canRun: () => true, setOn: async () => {}, stop: () => driver.stop(), ...asked } as never);
  await driver.watch(wallet.fvk, 1, wallet.token);
  onTestFinished(() => {
    driver.stop();
    plugBrowserWallet({ isOn: () => false } as never);
  });
  return driver;
}
