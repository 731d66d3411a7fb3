// What the node's screen says, worked out from what the desktop host reports.
import '../../i18n/en/pages';
import { type MessageKey, t } from '../../i18n/translate';
import type { NodePreset, NodeStatus, WalletdStatus } from '../../platform/desktopHostMessages';
import { count } from '../count';

/** The node runs, but still fetches old notes from its peers: no wallet can read from it yet. */
export function isFilling(node: NodeStatus | undefined): boolean {
  return node?.running === true && node.history_complete === false;
}

export function nodeStatusText(node: NodeStatus | undefined): string {
  if (!node) return t('nodeRunner.checking');
  if (!node.running) return t('nodeRunner.stopped');
  const { is_synced, sync_progress, history_from_daa } = node;
  const filling = isFilling(node);
  const fillingText = () =>
    history_from_daa === undefined ? t('nodeRunner.filling') : t('nodeRunner.fillingFrom', { daa: count(history_from_daa) });
  if (is_synced) return filling ? fillingText() : t('nodeRunner.synced');
  if (sync_progress !== undefined) {
    return t(filling ? 'nodeRunner.syncingPctFilling' : 'nodeRunner.syncingPct', { pct: oneDecimal(sync_progress) });
  }
  return filling ? fillingText() : t('nodeRunner.starting');
}

/** To be read out: figures would be with each change. */
export function nodeStateWord(node: NodeStatus): string {
  if (isFilling(node)) return t('nodeRunner.filling');
  if (node.running && !node.is_synced && node.sync_progress !== undefined) return t('mining.nodeSyncing');
  return nodeStatusText(node);
}

/** A half goes up, which `toFixed` alone does not promise. */
export const oneDecimal = (number: number) => (Math.round(number * 10) / 10).toFixed(1);

const PRESETS: Record<NodePreset, MessageKey> = {
  mining: 'nodeRunner.presetMining',
  shielded: 'nodeRunner.presetShielded',
  archival: 'nodeRunner.presetArchival',
};

export function presetLabel(preset: NodePreset | '' | undefined): string {
  return preset ? t(PRESETS[preset]) : '—';
}

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

export function formatDiskBytes(bytes = 0): string {
  let [size, unit] = [bytes, 0];
  while (size >= 1_024 && unit < UNITS.length - 1) {
    size /= 1_024;
    unit += 1;
  }
  return `${unit >= 3 ? oneDecimal(size) : Math.round(size)} ${UNITS[unit]}`;
}

export function sourceText({ node_source }: WalletdStatus): string {
  if (node_source === 'local') return t('nodeRunner.sourceLocal');
  return t(node_source === 'custom' ? 'nodeRunner.sourceCustom' : 'nodeRunner.sourcePublic');
}

/** What keeps the wallet from this node, and what is wrong with the wallet's own connection. */
export function walletWarnings(node: NodeStatus | undefined, wallet: WalletdStatus | undefined, preset: NodePreset | undefined): string[] {
  const source = t(wallet?.node_source === 'custom' ? 'nodeRunner.yourExistingNode' : 'nodeRunner.thePublicNode');
  const { running = false, is_synced: synced = false, history_from_daa } = node ?? {};
  const filling = isFilling(node);
  const from = history_from_daa === undefined ? '' : t('nodeRunner.currentlyFromDaa', { daa: count(history_from_daa) });
  return [
    running && !synced && !filling && t('nodeRunner.localSyncing', { source }),
    filling && t(synced ? 'nodeRunner.fillingSynced' : 'nodeRunner.fillingSyncing', { from, source }),
    wallet?.running && wallet.node_connected === false && t('nodeRunner.walletNotAnswering'),
    wallet?.error && t('nodeRunner.walletEngineError', { error: wallet.error }),
    preset === 'mining' && t('nodeRunner.miningNeverOffered'),
  ].filter((warning) => typeof warning === 'string');
}

/** The wallet can read the whole chain from this node, and doesn't yet. */
export function canServeWallet(node: NodeStatus | undefined, wallet: WalletdStatus | undefined, preset: NodePreset | undefined): boolean {
  return wallet?.node_source !== 'local' && preset !== 'mining' && node?.running === true && node.is_synced === true && !isFilling(node);
}
