/*
 * Keeps recent log lines of each service in memory and hands every new line to one listener at
 * once. Lines come in one by one from outside or, to simulate load, from a timer that writes for
 * all services; both take the same path, so the listener and the store see the same lines. Readers
 * get copies from the end of the store.
 */
import { clock } from '../../src/platform/clock';
import type { ServiceLogLine, ServiceName } from '../../src/platform/desktopHostMessages';

const KEPT = 2_000;
const SERVICES: readonly ServiceName[] = ['wallet-engine', 'vesh-node', 'stratum-bridge'];

/** The newest lines of each service. */
export class ServiceLogs {
  readonly #lines = new Map<string, ServiceLogLine[]>();
  readonly #onLine: (line: ServiceLogLine) => void;
  #timer: NodeJS.Timeout | undefined;

  constructor(onLine: (line: ServiceLogLine) => void) {
    this.#onLine = onLine;
  }

  write(service: ServiceName, text: string): void {
    const stream = /^\[(?:WARN|ERROR)/.test(text) ? 'stderr' : 'stdout';
    const line = { service, stream, line: text, at_unix_ms: clock.now() };
    const lines = this.#lines.get(service) ?? [];
    lines.push(line);
    // Cut only at 4,000 lines, back to 2,000, so that the copying happens once in 2,000 lines and
    // not with each.
    this.#lines.set(service, lines.length < 2 * KEPT ? lines : lines.slice(-KEPT));
    this.#onLine(line);
  }

  /** Has every service write so many lines a second, as a node does while it syncs; 0 ends it. */
  writeAlong(perSecond: number): void {
    clearInterval(this.#timer);
    if (perSecond === 0) return;
    let written = 0;
    const start = clock.now();
    this.#timer = setInterval(() => {
      // Counts from the start and not per tick, so a late timer catches up: at 100 a second, 50 ms
      // make 5 lines due for each service.
      for (const due = ((clock.now() - start) / 1_000) * perSecond; written < due; written += 1) {
        for (const service of SERVICES) this.write(service, `[INFO] ${service}: processed block ${written} with 12 transactions from peer 198.51.100.7`);
      }
    }, 20);
  }

  /** Oldest first. */
  newest(service: ServiceName, limit: number): ServiceLogLine[] {
    return (this.#lines.get(service) ?? []).slice(-Math.min(limit, KEPT));
  }
}
