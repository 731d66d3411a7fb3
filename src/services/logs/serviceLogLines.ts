// The lines of a service's log: put together, judged, and written down.
import type { ServiceLogLine } from '../../platform/desktopHostMessages';

export const MAX_LOG_LINES = 2_000;

/** Two records with the same key are one line. */
export function logLineKey({ at_unix_ms, service, stream, line }: ServiceLogLine): string {
  return `${at_unix_ms}\0${service}\0${stream}\0${line}`;
}

/** The newest lines of both, oldest first. Snapshots and single lines come in any order, and name the same lines. */
export function mergeLogLines(known: readonly ServiceLogLine[], incoming: readonly ServiceLogLine[]): ServiceLogLine[] {
  // What is older than all that comes stays as it is: most of the time that is nearly everything.
  const first = incoming.reduce((least, { at_unix_ms }) => Math.min(least, at_unix_ms), Infinity);
  let older = known.length;
  while (older > 0 && known[older - 1]!.at_unix_ms >= first) older -= 1;

  const lines = new Map(known.slice(older).map((line) => [logLineKey(line), line]));
  // One that is known keeps its place, and stays the same object: it need not be drawn again.
  for (const line of incoming) {
    const key = logLineKey(line);
    if (!lines.has(key)) lines.set(key, line);
  }
  const newer = [...lines.values()].sort((one, other) => one.at_unix_ms - other.at_unix_ms);
  return [...known.slice(0, older), ...newer].slice(-MAX_LOG_LINES);
}

export type LogLevel = 'error' | 'warn' | 'info';

const ERROR_WORDS = /error|fatal|panic|reject|failed|failure/i;
const WARN_WORDS = /warn|retry|timeout|stale|disconnect/i;

export function logLevelOf({ stream, line }: ServiceLogLine): LogLevel {
  if (ERROR_WORDS.test(line)) return 'error';
  return stream === 'stderr' || WARN_WORDS.test(line) ? 'warn' : 'info';
}

export interface LogFilter {
  /** Undefined for all. */
  service: string | undefined;
  issuesOnly: boolean;
  search: string;
}

export function shownLines(lines: readonly ServiceLogLine[], { service, issuesOnly, search }: LogFilter): readonly ServiceLogLine[] {
  const query = search.trim().toLowerCase();
  if (!service && !issuesOnly && !query) return lines;
  return lines.filter(
    (one) =>
      (!service || one.service === service) &&
      (!issuesOnly || logLevelOf(one) !== 'info') &&
      (one.line.toLowerCase().includes(query) || one.service.includes(query)),
  );
}

/** As copied and saved. */
export function formatLogText(lines: readonly ServiceLogLine[]): string {
  return lines
    .map(({ at_unix_ms, service, stream, line }) => `${new Date(at_unix_ms).toISOString()} [${service}] [${stream}] ${line}`)
    .join('\n');
}

const BLOCK_LINES = 50;
const numbers = new WeakMap<ServiceLogLine, number>();
let lastNumber = 0;

/** Lines that came together stay together, whatever comes after them or goes before them. */
export function blocksOf(lines: readonly ServiceLogLine[]): readonly (readonly ServiceLogLine[])[] {
  const blocks: ServiceLogLine[][] = [];
  let current: number | undefined;
  for (const line of lines) {
    const number = numbers.get(line) ?? (lastNumber += 1);
    numbers.set(line, number);
    const block = Math.floor(number / BLOCK_LINES);
    if (block === current) blocks.at(-1)!.push(line);
    else blocks.push([line]);
    current = block;
  }
  return blocks;
}
