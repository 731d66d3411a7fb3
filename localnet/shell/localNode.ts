// The node that the desktop host runs: it starts, syncs, fills in its history, and stops.
import { clock } from '../../src/platform/clock';
import type { ControlConfig, NodePreset, NodeStatus } from '../../src/platform/desktopHostMessages';
import { LOCAL_NODE_RPC_ADDR } from '../../src/platform/ports';

/**
 * Plays a node by the clock alone, without starting a process. A start notes the preset and the
 * time; from then on the status is worked out afresh from the time passed whenever it is asked
 * for, while a separate chain of sleeps writes the log and reports each step. Both use the same
 * thresholds, which keeps log and status in agreement. Each run has its own abort signal, so
 * stopping or restarting ends the old chain.
 */
interface Surroundings {
  /** DAA score of the newest block. */
  tip: () => number;
  write: (line: string) => void;
  /** It has come a step further. */
  changed: () => void;
}

/**
 * All three count from the start, so #tell sleeps only the differences: 1 s, then 11 s, then 8 s.
 */
const ANSWERS_AFTER_MS = 1_000;
const SYNCED_AFTER_MS = 12_000;
const COMPLETE_AFTER_MS = 20_000;
const EMPTY_BLOCK_BYTES = 82;

export class LocalNode {
  settings: Pick<ControlConfig['settings'], 'node_preset' | 'node_public_p2p' | 'node_lan_rpc'> = {
    node_public_p2p: false,
    node_lan_rpc: false,
  };
  readonly #around: Surroundings;
  #run: { preset: NodePreset; since: number; end: AbortController } | undefined;
  #lastExit: string | undefined;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** Undefined while it is off. */
  get preset(): NodePreset | undefined {
    return this.#run?.preset;
  }

  /** Also while it runs: then with the new preset. */
  start(preset: NodePreset): void {
    // Without this, the log steps of the replaced run would go on beside the new ones.
    this.#run?.end.abort();
    this.#run = { preset, since: clock.now(), end: new AbortController() };
    void this.#tell(preset, this.#run.end.signal);
  }

  stop(): void {
    if (!this.#run) return;
    this.#run.end.abort();
    this.#run = undefined;
    // Kept through later runs, but the status shows it only while the node is off.
    this.#lastExit = 'stopped by the user';
    this.#around.write('[INFO] vesh_node: stopped');
  }

  /** Its log, step by step. */
  async #tell(preset: NodePreset, signal: AbortSignal): Promise<void> {
    const { tip, write, changed } = this.#around;
    write(`[INFO] vesh_node: starting with the preset ${preset}`);
    await clock.sleep(ANSWERS_AFTER_MS, signal);
    if (signal.aborted) return;
    write(`[INFO] vesh_node: RPC listens on ${LOCAL_NODE_RPC_ADDR}`);
    changed();
    await clock.sleep(SYNCED_AFTER_MS - ANSWERS_AFTER_MS, signal);
    if (signal.aborted) return;
    write(`[INFO] vesh_node: blocks synced up to daa ${tip()}`);
    changed();
    // This preset has no history step: the status calls its history complete as soon as the node
    // answers.
    if (preset === 'mining') return;
    await clock.sleep(COMPLETE_AFTER_MS - SYNCED_AFTER_MS, signal);
    if (signal.aborted) return;
    write('[INFO] vesh_node: shielded history: VERIFIED');
    changed();
  }

  get status(): NodeStatus {
    if (!this.#run) return { running: false, managed: true, ...(this.#lastExit && { last_exit: this.#lastExit }) };

    const ranMs = clock.now() - this.#run.since;
    const started = { running: true, managed: true, pid: process.pid, rpc_addr: LOCAL_NODE_RPC_ADDR };
    if (ranMs < ANSWERS_AFTER_MS) return { ...started, error: 'connection refused' };

    // Capped at 1, so that the comparison for is_synced holds from 12 s on. After 6 s with the tip
    // at 1000 it is 0.5: 500 blocks, progress 50, 4 peers, and history from 250.
    const done = Math.min(1, ranMs / SYNCED_AFTER_MS);
    const complete = this.#run.preset === 'mining' || ranMs >= COMPLETE_AFTER_MS;
    const blocks = Math.floor(this.#around.tip() * done);
    return {
      ...started,
      is_synced: done === 1,
      sync_progress: done * 100,
      history_complete: complete,
      ...(!complete && { history_from_daa: Math.floor(blocks / 2) }),
      block_count: blocks,
      daa_score: blocks,
      peer_count: Math.ceil(done * 8),
      mempool_size: 0,
      disk_bytes: blocks * EMPTY_BLOCK_BYTES,
    };
  }
}
