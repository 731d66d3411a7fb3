import type { LogPart } from './logParts';
// How the wallet engine writes its log, and which part of the log each of its lines belongs to.

export interface EngineLogLine {
  /** As it stands there: "INFO". */
  level: string;
  /** Where in the engine it comes from, such as "vesh_engine::scan". */
  path?: string;
  message: string;
}

/** "1767225600 [INFO] vesh_engine::scan: page contents"; the time may be missing, or be one of day. */
const PATH_BEHIND = /^(?:[\d:]+ )?\[(\w+)\] ((?:[\w-]+::)+[\w-]+): (.*)$/;
/** "[INFO vesh_engine] page contents", or no path at all. */
const PATH_INSIDE = /^(?:[\d:]+ )?\[(\w+)(?: ([^\]]+))?\] (.*)$/;

export function parseLogLine(line: string): EngineLogLine {
  const [, level, path, message = ''] = PATH_BEHIND.exec(line) ?? PATH_INSIDE.exec(line) ?? [];
  if (!level) return { level: 'INFO', message: line };
  return { level, ...(path && { path }), message };
}

/** Milliseconds; undefined when the line carries no time. */
export function lineEpochMs(line: string): number | undefined {
  const stamp = /^(\d{9,13}) /.exec(line)?.[1];
  if (!stamp) return undefined;
  return Number(stamp) >= 1e12 ? Number(stamp) : Number(stamp) * 1_000;
}

const OWN_PATH = /vesh|walletd|wallet_engine|torvane|^(?:chain_files|almanac|lib)$/i;
const SENDING =
  /\b(?:prepare|send|submit|broadcast|prove|proof|proving|witness|spend|fee|note selection|consolidat\w*)\b/i;
const CONNECTING = /\b(?:node|grpc|rpc|tor|socks|connect|reconnect|tip)\b/i;
const SCANNING = /\bscan|page pipeline|scan cost|fast-sync|birthday/i;

export function engineLinePart({ path = '', message }: Pick<EngineLogLine, 'path' | 'message'>): LogPart {
  if (path && !OWN_PATH.test(path)) return 'libs';
  if (/(?:chain_files|almanac)$/.test(path) || /chain[ _]files|almanac/i.test(message)) return 'files';
  if (SENDING.test(message)) return 'send';
  return CONNECTING.test(message) && !SCANNING.test(message) ? 'node' : 'sync';
}
