// One key for each worker, which ends with it.
import { deriveByScript, type Derivation } from './derivation';

const worker = globalThis as unknown as DedicatedWorkerGlobalScope;
worker.onmessage = ({ data }: MessageEvent<Derivation>) => worker.postMessage(deriveByScript(data));
