// The wallet service as the desktop host runs it: it passes the app's requests on and writes the engine's log.
import { randomBytes } from 'node:crypto';
import type { WalletStatus } from '../../src/connection/serviceRecords';
import { clock } from '../../src/platform/clock';
import type {
  NodeMode,
  WalletApiAnswer,
  WalletApiRequest,
  WalletConfig,
  WalletdStatus,
} from '../../src/platform/desktopHostMessages';
import { LOCAL_NODE_RPC_ADDR } from '../../src/platform/ports';
import { controlOf } from '../control';
import { Refusal } from '../http';
import type { Components } from './components';
import { requestLine, runEngineLog } from './engineLog';
import type { LocalNode } from './localNode';
import type { Vault } from './vault';

/**
 * What the engine needs from the host around it. `tip` is a function because the chain may grow
 * while the log runs.
 */
interface Surroundings {
  /** Where the local network answers. */
  network: string;
  tip: () => number;
  vault: Vault;
  localNode: LocalNode;
  components: Components;
  write: (line: string) => void;
}

interface Choices {
  mode: NodeMode;
  nodeAddr: string;
  fastSync: boolean;
  /** Empty for the usual ones. */
  chainFilesUrl: string;
}

/**
 * Both the first choice and what the mode `remote` stands for.
 */
const PUBLIC_NODE = 'node.vesh.example:16110';

/**
 * Stands between the app and the wallet service of the local network. The service itself answers
 * there in any case; running means here that the log is written and that requests to the own
 * service are let through. The host's wallet comes from the vault, the token in use from the app's
 * last request.
 */
export class WalletEngine {
  verbose = false;
  readonly url: string;
  readonly #around: Surroundings;
  /** The engine asks this of whoever talks to it. */
  readonly #bearer = randomBytes(32).toString('hex');
  #choices: Choices = { mode: 'remote', nodeAddr: PUBLIC_NODE, fastSync: true, chainFilesUrl: '' };
  #run: AbortController | undefined;
  /** Of the wallet that the app asked for last, or "". */
  #token = '';

  constructor(around: Surroundings) {
    this.#around = around;
    this.url = `${around.network}/daemon`;
    // A host without a wallet counts as unlocked, so its engine starts too. With a sealed wallet
    // it waits for a call of `start`.
    if (around.vault.status.unlocked) this.start();
  }

  /** Not while the wallet is locked. */
  get running(): boolean {
    return this.#run !== undefined;
  }

  get choices(): Readonly<Choices> {
    return this.#choices;
  }

  /** Also while it runs: then with its present choices. */
  start(): void {
    // Ends the log of the earlier run first; otherwise two would write side by side.
    this.stop();
    this.#run = new AbortController();
    // The choices are copied into the log at this moment, which is why `choose` has to start it
    // again. `verbose` goes in as a function and needs no restart.
    void runEngineLog({ ...this.#choices, ...this.#around, verbose: () => this.verbose }, this.#run.signal);
  }

  stop(): void {
    this.#run?.abort();
    this.#run = undefined;
  }

  async config(): Promise<WalletConfig> {
    const { vault, localNode, components } = this.#around;
    // Makes a wallet if the host has none yet, and refuses with 423 while it is locked.
    const { token } = await vault.wallet();
    const { mode, nodeAddr, fastSync, chainFilesUrl } = this.#choices;
    return {
      base: this.url,
      wallet_bearer: this.#bearer,
      token,
      birthday: 0,
      fast_sync: fastSync,
      chain_files_url: chainFilesUrl,
      mode,
      node_addr: nodeAddr,
      node_running: localNode.preset !== undefined,
      node_binary: components.installed.vesh ? 'vesh-node' : null,
    };
  }

  /**
   * Choices that are left out stay as they are. A stopped engine stays stopped and takes the new
   * ones at its next start.
   */
  choose(choices: Partial<Choices>): void {
    this.#choices = { ...this.#choices, ...choices };
    if (this.running) this.start();
  }

  /**
   * All checks come before `choose`, so a refused mode leaves the present node in use.
   */
  readFrom(mode: NodeMode, nodeAddr: string | null): void {
    const { preset } = this.#around.localNode;
    if (mode === 'custom' && !nodeAddr) throw new Refusal(400, 'Enter the address of your node.');
    if (mode === 'local' && !preset) throw new Refusal(409, 'Start the node on this computer first.');
    if (mode === 'local' && preset === 'mining') {
      throw new Refusal(409, 'A mining node does not keep the history that a wallet needs.');
    }
    // The address from the caller counts for `custom` alone, where the check above has made sure
    // that there is one.
    const known = { remote: PUBLIC_NODE, local: LOCAL_NODE_RPC_ADDR, custom: nodeAddr ?? '' };
    this.choose({ mode, nodeAddr: known[mode] });
  }

  /** Of its own service, or of another one, which never sees the bearer. */
  async request({ method, path, body, walletToken, timeoutMs, base }: WalletApiRequest): Promise<WalletApiAnswer> {
    // Only `null` means the own service. For any other base the lock does not matter, the bearer
    // is left out, and neither the token nor the log changes.
    const own = base === null;
    if (own && !this.running) throw new Refusal(423, 'The wallet is locked.');
    const headers = {
      'X-Wallet-Token': walletToken,
      ...(own && { Authorization: `Bearer ${this.#bearer}` }),
      ...(body && { 'Content-Type': 'application/json' }),
    };
    const startedAt = clock.now();
    const response = await this.#send(`${base ?? this.url}${path}`, {
      method,
      headers,
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    });
    // The token is remembered whatever the status, but a line is logged only for a status below
    // 300, and only if `requestLine` gives one for this path.
    if (own) {
      this.#token = walletToken;
      const line = response.status < 300 && requestLine(path, clock.now() - startedAt);
      if (line) this.#around.write(line);
    }
    return response;
  }

  /**
   * An HTTP error is an answer like any other and goes back with its status and body. Only when no
   * full answer comes does this throw: 504 after the time limit, which covers reading the body
   * too, and 502 otherwise. Node's `fetch` puts the real reason into `cause`, so its message is
   * preferred.
   */
  async #send(url: string, options: RequestInit): Promise<WalletApiAnswer> {
    try {
      const response = await fetch(url, options);
      return { status: response.status, body: await response.text() };
    } catch (error) {
      if ((error as Error).name === 'TimeoutError') throw new Refusal(504, 'The wallet service did not answer in time.');
      const { cause } = error as Error;
      throw new Refusal(502, cause instanceof Error && cause.message ? cause.message : 'The connection failed.');
    }
  }

  /** When it was the host's own, another one takes its place. */
  async forget(token: string | null): Promise<void> {
    const { network, vault } = this.#around;
    // Asked for first, so a locked vault refuses before the service has forgotten anything. The
    // vault is renewed only after the service has agreed; if that call fails, the host keeps its
    // wallet.
    const own = await vault.wallet();
    await controlOf(network)('forget', { token: token ?? own.token });
    if (!token || token === own.token) await vault.renew();
    // `currentToken` now falls back to the host's wallet until the app sends its next request.
    this.#token = '';
  }

  async status(): Promise<WalletdStatus> {
    const { mode, nodeAddr } = this.#choices;
    const source = { node_source: mode, node_rpc: nodeAddr };
    if (!this.running) return { running: false, ...source };
    try {
      const wallet = await this.#walletStatus();
      const { scanned_blocks: scanned = 0, chain_len: length = 0, node_connected = true, balance_tv = 0 } = wallet;
      // A length of 0 gives 0 instead of a division by zero; 1,500 of 2,000 blocks give 75.
      const progress = length && (scanned / length) * 100;
      return { running: true, node_connected, scanning_progress: progress, balance: balance_tv, ...source };
    } catch (error) {
      // A failed request becomes part of the answer, so whoever asks for the status gets the
      // reason and no exception.
      return { running: false, error: (error as Error).message, ...source };
    }
  }

  /**
   * Goes through `request` like the app's own calls, so the lock, the bearer and the log apply
   * here as well.
   */
  async #walletStatus(): Promise<WalletStatus> {
    const { body = '{}' } = await this.request({
      method: 'GET',
      path: '/api/status',
      body: null,
      walletToken: await this.currentToken(),
      timeoutMs: 4_000,
      base: null,
    });
    return JSON.parse(body);
  }

  /** Of the wallet on screen. */
  async currentToken(): Promise<string> {
    return this.#token || (await this.#around.vault.wallet()).token;
  }
}
