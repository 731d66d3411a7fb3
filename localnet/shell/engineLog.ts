// The text log of a simulated wallet engine. The app reads measurements out of its phrases, so they are exact.
import { clock } from '../../src/platform/clock';

export interface EngineLogOptions {
  /** host:port of the node that it reads. */
  nodeAddr: string;
  fastSync: boolean;
  /** DAA score of the newest block. */
  tip: () => number;
  verbose: () => boolean;
  write: (line: string) => void;
}

const ROUND_MS = 10_000;
const SEGMENT_BLOCKS = 20_000;

/** Tells of the start, then at intervals of the scan, until the signal aborts. */
export async function runEngineLog(options: EngineLogOptions, signal: AbortSignal): Promise<void> {
  const { tip, verbose, write } = options;
  for (const line of startLines(options)) write(line);
  for (let round = 1; ; round += 1) {
    await clock.sleep(ROUND_MS, signal);
    if (signal.aborted) return;
    for (const line of scanLines(round, tip())) write(line);
    if (verbose()) write(`[DEBUG] vesh_engine::scan: round ${round} done`);
  }
}

function startLines({ nodeAddr, fastSync, tip }: EngineLogOptions): string[] {
  const leaves = tip();
  return [
    `[INFO] vesh_engine::node: connecting to node ${nodeAddr}`,
    `[INFO] vesh_engine::almanac: starting from the frontier almanac at daa ${leaves} (tree position ${leaves})`,
    ...(fastSync ? chainFileLines(leaves) : ['[INFO] vesh_engine::chain_files: chain files DISABLED: turned off']),
    '[INFO] vesh_engine::spend: Orchard proving key ready in 1.9s',
    `[INFO] vesh_engine::sync: ckpt_load v=1 leaves=${leaves} ms=38`,
    '[INFO] vesh_engine::sync: leaf-stream decoded in 310ms',
    `[INFO] vesh_engine::sync: spend-ready in 4.2s (${leaves} leaves)`,
  ];
}

function chainFileLines(tip: number): string[] {
  const segments = Array.from({ length: Math.floor(tip / SEGMENT_BLOCKS) }, (_, segment) => {
    const soFar = `${segment + 1} MB downloaded this session, ${segment + 1} pages served from files`;
    return `segment ${segment} ready: ${SEGMENT_BLOCKS} blocks, 1640 KB, 85 ms (${soFar})`;
  });
  return [
    ...segments.map((segment) => `[INFO] vesh_engine::chain_files: chain files: ${segment}`),
    "[INFO] vesh_engine::chain_files: chain files verified: the tree built from them equals the node's",
  ];
}

/** A round takes in about ten blocks, each in a page of its own. */
function scanLines(round: number, tip: number): string[] {
  const count = round * 10;
  const cost = `decrypt ${round * 2} ms (66%) over ${count} actions = 200.0 us/action`;
  const pipeline = `fetch ${round * 9} ms (0.9 ms/page) | ingest ${round * 3} ms (0.3 ms/page)`;
  return [
    `scan cost so far: ${cost} | tree ${round} ms (34%) over ${count} leaves = 100.0 us/leaf`,
    `tree split: mirror ${round} ms (60.0 us/leaf) | subtree cache ${round} ms (40.0 us/leaf)`,
    `page pipeline: ${pipeline} | ${count} pages -> fetch is 75%`,
    `page contents: ${count} actions over ${count} pages = 1.0 actions/page`,
    `scan_stats v=1 pages=${count} tip=${tip}`,
  ].map((line) => `[INFO] vesh_engine::scan: ${line}`);
}

/** What the engine says when it has answered a request. */
export function requestLine(path: string, ms: number): string | undefined {
  switch (path) {
    case '/api/wallet/prepare':
      return `[INFO] vesh_engine::spend: prepare: Halo2 proof took ${ms}ms`;
    case '/api/wallet/submit':
      return `[INFO] vesh_engine::spend: send: tx 1/1 proven in ${ms}ms`;
    case '/api/checkpoint':
      return '[INFO] vesh_engine::sync: checkpoint on request: saved 1/1 wallet(s), preserving 10 blocks';
    default:
      return undefined;
  }
}
