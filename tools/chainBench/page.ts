// What the bench has the browser do. The page asks for its task and sends the result back: a browser that is driven from
// outside would keep a copy of everything it loads.
import type { FromWorker, StartMessage } from '../../src/engine/workerMessages';

/** Without a wallet to scan it measures bare key exchanges. */
export type Task = StartMessage | { type: 'bare' };

const task = (await (await fetch('/task')).json()) as Task;
const result = task.type === 'bare' ? await bareRate() : await scan(task);
await fetch('/result', { method: 'POST', body: JSON.stringify(result) });

/** On one thread, in a second. */
function bareRate(): Promise<{ rate: number }> {
  const worker = new Worker(new URL('./bare.worker.ts', import.meta.url), { type: 'module' });
  return new Promise((done) => (worker.onmessage = ({ data }: MessageEvent<number>) => done({ rate: data })));
}

/** Until the wallet is up to date. */
function scan(start: StartMessage): Promise<{ ms: number } | { error: string }> {
  const startedAt = performance.now();
  const worker = new Worker(new URL('../../src/engine/sync/sync.worker.ts', import.meta.url), { type: 'module' });
  return new Promise((done) => {
    worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
      if (data.type !== 'status') return;
      if (data.status.phase === 'error') done({ error: data.status.error ?? '' });
      if (data.status.phase === 'synced') done({ ms: performance.now() - startedAt });
    };
    worker.postMessage(start);
  });
}
