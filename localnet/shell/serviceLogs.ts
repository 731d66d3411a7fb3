import { clock } from '../../src/platform/clock';
import type { ServiceLogLine, ServiceName } from '../../src/platform/desktopHostMessages';

const KEPT = 2_000;

/** The newest lines of each service. */
export class ServiceLogs {
  readonly #lines = new Map<string, ServiceLogLine[]>();
  readonly #onLine: (line: ServiceLogLine) => void;

  constructor(onLine: (line: ServiceLogLine) => void) {
    this.#onLine = onLine;
  }

  write(service: ServiceName, text: string): void {
    const stream = /^\[(?:WARN|ERROR)/.test(text) ? 'stderr' : 'stdout';
    const line = { service, stream, line: text, at_unix_ms: clock.now() };
    this.#lines.set(service, [...this.newest(service, KEPT - 1), line]);
    this.#onLine(line);
  }

  /** Oldest first. */
  newest(service: ServiceName, limit: number): ServiceLogLine[] {
    return (this.#lines.get(service) ?? []).slice(-limit);
  }
}
