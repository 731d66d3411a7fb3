// What the control of the phone's own wallet service decides from plain data.
import { ageMs } from '../platform/clock';
import type { EmbeddedEngineArgs, EngineExits } from '../platform/phoneShellMessages';
import type { PlatformKind } from '../platform/platformKind';

/** The port of a node that is given without one. */
export const VESH_RPC_PORT = 16_110;
/** Where the Tor client on this phone listens. */
export const ORBOT_SOCKS = '127.0.0.1:9050';
export const KEEPALIVE_RESEND_MS = 60_000;

/** What the engine is started with. */
export interface EngineSettings {
  /** host:port */
  node: string;
  tor: boolean;
  fast: boolean;
  /** "" for the usual chain files. */
  fastUrl: string;
}

export function engineArgs({ node, tor, fast, fastUrl }: EngineSettings, platform: PlatformKind): EmbeddedEngineArgs {
  return {
    nodeAddr: node,
    // On an iPhone the Tor client takes all traffic by itself.
    ...(tor && platform !== 'ios' && { socks: ORBOT_SOCKS }),
    // Whoever serves the files would see where they are fetched from.
    fastSync: fast && !tor,
    chainFilesUrl: fastUrl,
  };
}

/** Gives host:port for whatever names a node, "" for nothing. */
export function normalizeNodeAddr(text: string): string {
  const address = text
    .trim()
    .replace(/^grpc:\/\//i, '')
    .replace(/^https?:\/\//i, '')
    .replace(/\/.*$/, '');
  if (!address) return '';
  const isBareIPv6 = !address.startsWith('[') && address.split(':').length > 2;
  if (isBareIPv6) return `[${address}]:${VESH_RPC_PORT}`;
  const [, host, port = ''] = /^(\[[^\]]*\]|[^:]*)(?::(.*))?/.exec(address)!;
  return isValidPort(port) ? address : `${host}:${VESH_RPC_PORT}`;
}

export function isValidPort(text: string): boolean {
  return /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535;
}

/** Without the port, and without the brackets of IPv6. */
export function nodeHost(address: string): string {
  const text = address.trim().toLowerCase();
  return /^\[(.*?)\]/.exec(text)?.[1] ?? text.replace(/:[^:]*$/, '');
}

export interface NodeChoice {
  primary: string | undefined;
  backup: string | undefined;
}

/** The nodes that a device begins with. What the user chose stays, unless it was the default of a former release. */
export function firstNodes(stored: NodeChoice, publicNodes: readonly string[], formerNodes: readonly string[]): NodeChoice {
  const own = stored.primary?.trim();
  const primary = own && !formerNodes.includes(own) ? own : publicNodes[0];
  return { primary, backup: stored.backup ?? publicNodes.find((node) => node !== primary) };
}

/** The engine was asked to stay awake, or told that it may sleep. */
export interface KeepAliveHint {
  on: boolean;
  at: number;
}

export function isHintDue(last: KeepAliveHint | undefined, on: boolean, now: number): boolean {
  return last?.on !== on || (on && ageMs(last.at, now) >= KEEPALIVE_RESEND_MS);
}

/** How the app ended before, for people who help. */
export function exitHistoryText({ available, exits, error }: EngineExits): string {
  if (!available) return `last-exit history unavailable${error ? `: ${error}` : ' (needs Android 11+)'}\n`;
  if (exits.length === 0) return 'last-exit history: none recorded\n';
  const lines = exits.map(({ timestamp, reasonName, rssKb, status, description }) => {
    const time = new Date(timestamp).toISOString().slice(0, 19).replace('T', ' ');
    const memory = rssKb > 0 ? `${Math.round(rssKb / 1_024)}MB` : '?';
    return `  ${time}  ${reasonName}  rss ${memory}  status ${status}${description && ` — ${description}`}\n`;
  });
  return `how this app ended, most recent first:\n${lines.join('')}\n`;
}
