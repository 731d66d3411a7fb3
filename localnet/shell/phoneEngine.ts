// The wallet service on a simulated phone.
import { clock } from '../../src/platform/clock';
import type { EmbeddedEngineArgs, EmbeddedEngineStatus } from '../../src/platform/phoneShellMessages';
import { runEngineLog } from './engineLog';

export interface WalletServer {
  port: number;
  close(): Promise<void>;
}

const KEPT_LINES = 1_000;

export class PhoneEngine {
  /**
   * The log gets this as a function, so it can see a change without a restart.
   */
  verbose = false;
  readonly #tip: () => number;
  readonly #open: () => Promise<WalletServer>;
  #lines: string[] = [];
  /**
   * The one sign that the engine runs; `status` is derived from it. Server and log are held
   * together because they end together.
   */
  #run: { server: WalletServer; end: AbortController } | undefined;

  constructor(tip: () => number, open: () => Promise<WalletServer>) {
    this.#tip = tip;
    this.#open = open;
  }

  get status(): EmbeddedEngineStatus {
    return { port: this.#run?.server.port ?? 0, running: this.#run !== undefined };
  }

  /** Each line with its time in seconds. */
  get log(): string {
    return this.#lines.join('\n');
  }

  /** Always a new one, with these arguments. */
  async start({ nodeAddr, fastSync, socks }: EmbeddedEngineArgs): Promise<{ port: number }> {
    await this.stop();
    const server = await this.#open();
    await this.stop(); // one that was started meanwhile
    this.#run = { server, end: new AbortController() };
    const log = { nodeAddr, fastSync, tip: this.#tip, verbose: () => this.verbose, write: (line: string) => this.#write(line) };
    if (socks) this.#write(`[INFO] vesh_engine::node: through Tor at ${socks}`);
    // Not awaited: `start` answers with the port while the log goes on, until `stop` aborts the
    // signal.
    void runEngineLog(log, this.#run.end.signal);
    return { port: server.port };
  }

  async stop(): Promise<void> {
    // Taken out of the field before the wait, so that a second `stop` in the meantime finds
    // nothing and does not close the same server again.
    const run = this.#run;
    this.#run = undefined;
    run?.end.abort();
    await run?.server.close();
  }

  #write(line: string): void {
    // Milliseconds are cut to whole seconds: 1700000000999 becomes 1700000000. The 1,001st line
    // pushes out the oldest.
    this.#lines = [...this.#lines, `${Math.floor(clock.now() / 1_000)} ${line}`].slice(-KEPT_LINES);
  }
}
