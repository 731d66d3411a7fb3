// One text for each worker: it ends with its keys.
import { sealByScript, type SealingWork } from './sealingByScript';

const worker = globalThis as unknown as DedicatedWorkerGlobalScope;
worker.onmessage = ({ data }: MessageEvent<SealingWork>) => worker.postMessage(sealByScript(data));
