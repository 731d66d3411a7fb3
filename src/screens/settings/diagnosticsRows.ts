// The state of the wallet in plain English, for people who help.
import type { ChainFileUse, WalletStatus } from '../../connection/serviceRecords';
import { cachedStatus } from '../../connection/statusCache';
import { APP_VERSION } from '../../connection/versions';
import { walletdBase } from '../../connection/walletdBase';
import { knownWalletTokens } from '../../connection/walletRegistry';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { formatBlockRate, formatCount, formatEtaSecs, SETTLE_MARGIN, type SyncRate, syncRate } from '../../platform/syncRate';
import { scrubWalletTokens } from '../../stores/engineLogs';
import { networkPrivacySummary } from './settingsSummaries';

export type DiagnosticsRow = readonly [label: string, value: string];

/** `status`: the last one, if there was any. The values hold nothing that opens a wallet or a service. */
export function diagnosticsRows(status: WalletStatus | undefined): DiagnosticsRow[] {
  const rows: DiagnosticsRow[] = [
    ['service', walletdBase() || '(default)'],
    ['service kind', networkPrivacySummary()],
    ...(status ? statusRows(status, syncRate()) : [['status', 'no answer from the service yet'] as const]),
    ['app', `${APP_VERSION} · ${shellName()}`],
  ];
  return rows.map(([label, value]) => [label, withoutSecrets(value)]);
}

export function diagnosticsText(rows: readonly DiagnosticsRow[]): string {
  return rows.map(([label, value]) => `${label.padEnd(24)} ${value}`).join('\n');
}

function withoutSecrets(text: string): string {
  const withoutLogin = text.replace(/(\/\/)[^\s/?#]*@/g, '$1'); // of user:password@host
  return scrubWalletTokens(withoutLogin, knownWalletTokens());
}

function shellName(): string {
  if (isPhoneApp()) return 'native';
  return isDesktop() ? 'desktop' : 'web';
}

function statusRows(status: WalletStatus, rate: SyncRate): DiagnosticsRow[] {
  const { node_connected, spend_ready, note_count, chain_files, error } = status;
  // Screens get no new status while only the chain grows.
  const { daa_score = 0, chain_len = 0, scanned_blocks = 0 } = cachedStatus() ?? status;
  const heldBack = Math.min(rate.behind, SETTLE_MARGIN);
  const rows: (DiagnosticsRow | false)[] = [
    ['chain tip (daemon)', formatCount(Math.max(daa_score, chain_len))],
    ['scanned', formatCount(scanned_blocks)],
    ['behind', `${formatCount(rate.behind)} blocks (${heldBack} held back until settled)`],
    ['lag beyond that', `${formatCount(rate.lag)} blocks`],
    ['speed', rate.stalled ? 'STALLED (no progress)' : formatBlockRate(rate.blocksPerSec)],
    ['eta', rate.stalled ? '—' : formatEtaSecs(rate.etaSecs)],
    ['measured over', rate.samples < 2 ? 'collecting…' : `${formatEtaSecs(rate.windowSecs)} / ${rate.samples} polls`],
    ['node reachable (daemon)', node_connected === undefined ? 'not reported' : String(node_connected)],
    ['synced', String(status.synced === true)],
    spend_ready !== undefined && ['can send now', String(spend_ready)],
    status.loading === true && ['daemon state', 'opening this wallet'],
    ...(status.warming ? warmingRows(status) : []),
    note_count !== undefined && ['notes', formatCount(note_count)],
    status.watch_only === true && ['watch only', 'true'],
    status.missing_history === true && ['missing history', `true — daemon serves from DAA ${optionalCount(status.history_from_daa)}`],
    ['network', status.network ?? ''],
    ...(chain_files ? chainFileRows(chain_files) : []),
    !!error && ['daemon error', error],
  ];
  return rows.filter((row) => row !== false);
}

const optionalCount = (count: number | undefined) => (count === undefined ? '?' : formatCount(count));

function warmingRows(status: WalletStatus): DiagnosticsRow[] {
  const { warming_pct: percent, warming_eta_secs: left, warming_done_leaves: done, warming_total_leaves: total } = status;
  const progress = percent === undefined ? '' : ` ${percent.toFixed(1)}%`;
  const rest = left === undefined ? '' : ` · ${formatEtaSecs(left)} left`;
  const rows: DiagnosticsRow[] = [['spend index build', `running${progress}${rest}`]];
  if (done !== undefined && total !== undefined) rows.push(['  leaves folded', `${formatCount(done)} / ${formatCount(total)}`]);
  return rows;
}

function chainFileRows(files: ChainFileUse): DiagnosticsRow[] {
  const { disabled, source = '', pages_served = 0, segments_loaded = 0, downloaded_mb = 0, refetched_segments = 0 } = files;
  const served = `${formatCount(pages_served)} pages · ${formatCount(segments_loaded)} segments · ${downloaded_mb} MB downloaded`;
  const rows: DiagnosticsRow[] = [
    ['chain files', disabled ? `OFF — a check failed, reading from the node (${source})` : source],
    ['  served from files', served],
  ];
  if (refetched_segments > 0) rows.push(['  re-downloaded', `${formatCount(refetched_segments)} segments fetched more than once`]);
  return rows;
}
