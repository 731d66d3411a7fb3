// What mines on the simulated desktop: the bridge, to which one machine connects, and the CPU miner.
import { clock } from '../../src/platform/clock';
import type { ControlConfig, DualMiningArgs, MiningArgs, MiningStatus, SoloMiningArgs } from '../../src/platform/desktopHostMessages';
import { readAddress } from '../../src/ledger/keys';
import { BRIDGE_DASHBOARD_PORT, LOCAL_KASPA_NODE_ADDR, LOCAL_NODE_RPC_ADDR, STRATUM_PORT } from '../../src/platform/ports';
import { isKaspaAddress } from '../../src/stores/paymentText';
import { Refusal, Reply, type Server } from '../http';
import type { OpenPort } from './hostAccess';
import type { LocalNode } from './localNode';

/**
 * Simulates two independent miners, one behind a bridge and one on the CPU, which share a single
 * work loop. At intervals, and only while the chosen node is synced, the loop has the chain pay
 * the miner's address for a moment and counts the blocks that appear meanwhile. Starting either
 * one checks the address, ends its predecessor and then begins with fresh counts. The status
 * combines these counts with the node's state and with shares derived from the running time, and
 * the bridge's web page is drawn from that status.
 */
interface Surroundings {
  /** DAA score of the newest block. */
  tip: () => number;
  /** Chooses who is paid for blocks from now on; null for nobody. */
  payTo: (address: string | null) => Promise<void>;
  localNode: LocalNode;
  openPort: OpenPort;
  write: (line: string) => void;
}

/**
 * What the node keeps in its own settings is left out here, so that no setting has two owners.
 */
type Settings = Omit<ControlConfig['settings'], keyof LocalNode['settings']>;

const BLOCK_EVERY_MS = 30_000;
/**
 * Nothing counts shares one by one: the status divides the running time by this. After 7 s it
 * shows 3.
 */
const SHARE_EVERY_MS = 2_000;
/** Long enough for the next block at the usual rate. */
const PAID_FOR_MS = 1_000;

/**
 * One run of mining. Each start makes a new object, so a loop that is still finishing changes only
 * the counts of its own run.
 */
interface Miner {
  since: number;
  blocks: number;
  error?: string;
  end: AbortController;
}

export class Mining {
  settings: Settings = {
    stratum_port: STRATUM_PORT,
    min_share_diff: 8_192,
    mining_node_mode: 'local',
    mining_node_addr: LOCAL_NODE_RPC_ADDR,
    kaspa_mode: 'local',
    kaspa_payout: '',
    kaspa_node_addr: LOCAL_KASPA_NODE_ADDR,
  };
  readonly #around: Surroundings;
  #bridge: { mode: 'solo' | 'dual'; miner: Miner } | undefined;
  #cpu: Miner | undefined;
  #dashboard: Server | undefined;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  startSolo(args: SoloMiningArgs): Promise<void> {
    return this.#startBridge('solo', args, args.payoutAddress);
  }

  async startDual(args: DualMiningArgs): Promise<void> {
    // Checked before anything is touched: a refused start leaves a running bridge and the settings
    // as they were.
    if (!isKaspaAddress(args.kaspaPayout)) throw new Refusal(400, 'This Kaspa address cannot be paid.');
    await this.#startBridge('dual', args, args.veshPayout);
    const { kaspaMode, kaspaNodeAddr = LOCAL_KASPA_NODE_ADDR, kaspaPayout } = args;
    const kaspa = { kaspa_mode: kaspaMode, kaspa_node_addr: kaspaNodeAddr, kaspa_payout: kaspaPayout };
    // Set only once the bridge has started. A solo start doesn't change these three, so they keep
    // the last dual choice.
    this.settings = { ...this.settings, ...kaspa };
  }

  async #startBridge(mode: 'solo' | 'dual', args: MiningArgs, payoutAddress: string): Promise<void> {
    // Must precede the stop below, or a mistyped address would end the bridge that is running.
    requireReadable(payoutAddress);
    // Awaited because the old page has to give up its port before the new one asks for the same.
    await this.stopBridge();
    this.settings = {
      ...this.settings,
      stratum_port: args.stratumPort,
      min_share_diff: args.minShareDiff,
      mining_node_mode: args.veshMode,
      mining_node_addr: args.veshNodeAddr ?? LOCAL_NODE_RPC_ADDR,
    };
    this.#bridge = { mode, miner: this.#mineFor(payoutAddress) };
    this.#around.write(`[INFO] stratum_bridge: listening on port ${args.stratumPort}, 1 worker connected`);
    // Another local network may have the port; then its page is shown.
    this.#dashboard = await this.#around.openPort(BRIDGE_DASHBOARD_PORT, { 'GET /': () => this.#page() }).catch(() => undefined);
  }

  /** In place of the real bridge's own. */
  #page(): Reply {
    // Read at each request, and the page reloads itself every 2 s, so the numbers move without any
    // script.
    const { shares_accepted, blocks_found, active_workers } = this.status;
    const page = `<!doctype html>
<html lang="en">
<meta http-equiv="refresh" content="2">
<title>Mining bridge</title>
<style>body { margin: 2rem; color: #d5ddd7; background: #0b0f0d; font: 1rem system-ui }</style>
<h1>Mining bridge</h1>
<p>${active_workers} worker, ${shares_accepted} accepted shares, ${blocks_found} blocks</p>
</html>`;
    // Lets a page of another origin embed this one even if that page demands such consent from
    // what it loads.
    return new Reply(page, 'text/html', { 'Cross-Origin-Resource-Policy': 'cross-origin' });
  }

  async stopBridge(): Promise<void> {
    if (!this.#bridge) return;
    await this.#dashboard?.close();
    this.#bridge.miner.end.abort();
    this.#bridge = undefined;
    this.#around.write('[INFO] stratum_bridge: stopped');
  }

  startCpu(miningAddress: string): void {
    requireReadable(miningAddress);
    this.stopCpu();
    this.#cpu = this.#mineFor(miningAddress);
  }

  stopCpu(): void {
    this.#cpu?.end.abort();
    this.#cpu = undefined;
  }

  get status(): MiningStatus {
    // With no bridge both are undefined, and the fields below fall back to false, 0 or absence.
    const { mode, miner } = this.#bridge ?? {};
    const { connected, synced } = this.#node;
    const kaspa = mode === 'dual';
    return {
      bridge_running: miner !== undefined,
      vesh_rpc_connected: connected,
      vesh_synced: synced,
      ...(miner && !connected && { vesh_rpc_error: 'connection refused' }),
      kaspa_rpc_connected: kaspa,
      kaspa_synced: kaspa,
      kaspa_node_running: kaspa && this.settings.kaspa_mode === 'local',
      ...(mode && { mode }),
      ...(miner?.error && { bridge_error: miner.error }),
      active_workers: miner ? 1 : 0,
      shares_accepted: miner ? Math.floor((clock.now() - miner.since) / SHARE_EVERY_MS) : 0,
      blocks_found: miner?.blocks ?? 0,
      kas_blocks_found: 0,
      cpu_miner_running: this.#cpu !== undefined,
    };
  }

  get #node(): { connected: boolean; synced: boolean } {
    // A custom node isn't asked: it counts as connected and synced from the outset.
    if (this.settings.mining_node_mode === 'custom') return { connected: true, synced: true };
    // In its first second a local node runs but reports an error and no is_synced, which gives
    // neither connected nor synced.
    const { running, error, is_synced: synced = false } = this.#around.localNode.status;
    return { connected: running && !error, synced };
  }

  #mineFor(payoutAddress: string): Miner {
    const miner = { since: clock.now(), blocks: 0, end: new AbortController() };
    // Not awaited: the loop lasts as long as the miner, and its end is signalled through
    // miner.end.
    void this.#work(miner, payoutAddress);
    return miner;
  }

  /** Now and then the chain's next block is the miner's own. */
  async #work(miner: Miner, payoutAddress: string): Promise<void> {
    const { tip, payTo } = this.#around;
    const { signal } = miner.end;
    for (;;) {
      await clock.sleep(BLOCK_EVERY_MS, signal);
      if (signal.aborted) return;
      // Skips the whole round, so the next attempt is another 30 s away.
      if (!this.#node.synced) continue;
      // Taken before the payout changes, as the gain is a difference: from 500 to 501 adds 1, and
      // no new block adds 0.
      const before = tip();
      try {
        await payTo(payoutAddress);
        await clock.sleep(PAID_FOR_MS, signal);
        // No abort check stands before this, so a miner stopped during the short sleep still hands
        // the payout back to nobody.
        await payTo(null);
        miner.blocks += tip() - before;
      } catch (error) {
        miner.error = (error as Error).message; // nobody can be paid to this address
        // Only the loop ends. The miner stays in place, and for the bridge the status carries the
        // message as bridge_error.
        return;
      }
    }
  }
}

/** What is mined to another one is lost. */
function requireReadable(address: string): void {
  // The result of the reading is unused; what counts is whether it throws, which becomes a refusal
  // with status 400.
  try {
    readAddress(address);
  } catch {
    throw new Refusal(400, 'This address cannot be paid.');
  }
}
