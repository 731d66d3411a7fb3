// How to mine: what the user chooses, whether it can start, and what has to be installed for it.
import '../../i18n/en/pages';
import { type MessageKey, t } from '../../i18n/translate';
import type { ComponentSelection, ControlConfig, MiningNode, MiningStatus, NodeStatus } from '../../platform/desktopHostMessages';
import { LOCAL_KASPA_NODE_ADDR, LOCAL_NODE_RPC_ADDR, STRATUM_PORT } from '../../platform/ports';
import { isKaspaAddress, isVeshAddress } from '../../stores/paymentText';

/**
 * Port and difficulty are kept as text so that a half-typed value can stand in the field.
 * `canStartMining` judges them, and `startMining` turns them into numbers.
 */
export interface MiningSetup {
  /** "dual": together with Kaspa. */
  mode: 'solo' | 'dual';
  /**
   * Not among what `savedSetup` brings back.
   */
  payoutAddress: string;
  /**
   * Counts in dual mode alone; in solo it may be empty or wrong.
   */
  kaspaPayout: string;
  veshMode: MiningNode;
  /**
   * Read when `veshMode` is 'custom' and otherwise just kept.
   */
  veshNodeAddr: string;
  kaspaMode: MiningNode;
  kaspaNodeAddr: string;
  /** As typed. */
  stratumPort: string;
  minShareDiff: string;
}

/**
 * Startable as soon as a VESH payout address is filled in.
 */
export const FIRST_SETUP: MiningSetup = {
  mode: 'solo',
  payoutAddress: '',
  kaspaPayout: '',
  veshMode: 'local',
  veshNodeAddr: LOCAL_NODE_RPC_ADDR,
  kaspaMode: 'local',
  kaspaNodeAddr: LOCAL_KASPA_NODE_ADDR,
  stratumPort: String(STRATUM_PORT),
  minShareDiff: '8192',
};

/** What the host remembers of the last time. */
export function savedSetup({ settings }: ControlConfig): Partial<MiningSetup> {
  // Mode and payout address are left out, so spreading this over a setup keeps the ones it has.
  // The node addresses use `||`, so a saved empty string also falls back to the local default,
  // while an empty Kaspa payout may stay empty. A node mode other than 'custom' is read as
  // 'local'.
  return {
    kaspaPayout: settings.kaspa_payout ?? '',
    veshMode: settings.mining_node_mode === 'custom' ? 'custom' : 'local',
    veshNodeAddr: settings.mining_node_addr || LOCAL_NODE_RPC_ADDR,
    kaspaMode: settings.kaspa_mode === 'custom' ? 'custom' : 'local',
    kaspaNodeAddr: settings.kaspa_node_addr || LOCAL_KASPA_NODE_ADDR,
    stratumPort: String(settings.stratum_port),
    minShareDiff: String(settings.min_share_diff),
  };
}

/**
 * Judges just the fields that the chosen modes use: a solo setup with an empty Kaspa node address
 * can start, the same setup in dual with a custom Kaspa node cannot.
 */
export function canStartMining(setup: MiningSetup): boolean {
  const { mode, payoutAddress, kaspaPayout, veshMode, veshNodeAddr, kaspaMode, kaspaNodeAddr } = setup;
  // `Number('')` is 0 and `Number('many')` is NaN. The lower limits below turn away the first, the
  // integer and finite checks the second.
  const [port, difficulty] = [Number(setup.stratumPort), Number(setup.minShareDiff)];
  const dual = mode === 'dual';
  return (
    isVeshAddress(payoutAddress) &&
    (!dual || isKaspaAddress(kaspaPayout)) &&
    (veshMode === 'local' || veshNodeAddr.trim() !== '') &&
    (!dual || kaspaMode === 'local' || kaspaNodeAddr.trim() !== '') &&
    Number.isInteger(port) &&
    port >= 1_024 &&
    port <= 65_535 &&
    Number.isFinite(difficulty) &&
    difficulty >= 1
  );
}

/** What a start installs first. A Kaspa node that is there is never updated. */
export function missingComponents({ mode, veshMode, kaspaMode }: MiningSetup, { components }: ControlConfig): ComponentSelection {
  // A node of the user's own is never installed or updated here. The bridge has no such condition,
  // since both modes run through it.
  return {
    vesh: veshMode === 'local' && (!components.vesh_node || components.vesh_node_update_available),
    bridge: !components.bridge || components.bridge_update_available,
    kaspa: mode === 'dual' && kaspaMode === 'local' && !components.kaspa_node,
  };
}

/**
 * Pass the same config that `missing` was worked out from: whether a component is already there
 * decides between its "update" name and its "install" name.
 */
export function installNames(missing: ComponentSelection, { components }: ControlConfig): string[] {
  const names: (MessageKey | false)[] = [
    missing.vesh && (components.vesh_node ? 'mining.installVeshNodeUpdate' : 'mining.installVeshNode'),
    missing.bridge && (components.bridge ? 'mining.installBridgeUpdate' : 'mining.installBridge'),
    missing.kaspa && 'mining.installKaspaNode',
  ];
  // The filter has to come first, as entries that are not missing are `false` and have no text.
  return names.filter((name) => name !== false).map((name) => t(name));
}

/**
 * A live RPC connection is asked about first, so a custom node that answers counts as synced or
 * syncing even when the host runs no node itself. A process that runs without that connection is
 * still starting.
 */
export function veshNodeText(mining: MiningStatus | undefined, node: NodeStatus | undefined, veshMode: MiningNode): string {
  if (mining?.vesh_rpc_connected) return t(mining.vesh_synced ? 'mining.nodeSynced' : 'mining.nodeSyncing');
  if (node?.running) return t('mining.nodeStarting');
  return t(veshMode === 'custom' ? 'mining.nodeUnavailable' : 'mining.nodeStopped');
}

/**
 * Solo is settled first, so whatever the Kaspa fields report then has no effect.
 */
export function kaspaParentText(mining: MiningStatus | undefined, mode: MiningSetup['mode']): string {
  if (mode === 'solo') return t('mining.off');
  if (mining?.kaspa_rpc_connected) return t(mining.kaspa_synced ? 'mining.nodeSynced' : 'mining.nodeSyncing');
  return t(mining?.kaspa_node_running ? 'mining.nodeStarting' : 'mining.nodeStopped');
}

export function miningWarnings(mining: MiningStatus | undefined, node: NodeStatus | undefined, mode: MiningSetup['mode']): string[] {
  // Before the first reading `mining` is undefined; the empty object lets the errors come out as
  // undefined.
  const { vesh_rpc_error, kaspa_rpc_error, bridge_error } = mining ?? {};
  // An entry without a problem is false, undefined or an empty string, and the filter drops all
  // three. Kaspa errors count in dual mode alone.
  return [
    node?.running && !node.is_synced && t('mining.nodeSyncingWarning'),
    vesh_rpc_error && t('mining.veshRpcError', { error: vesh_rpc_error }),
    mode === 'dual' && kaspa_rpc_error && t('mining.kaspaRpcError', { error: kaspa_rpc_error }),
    bridge_error && t('mining.bridgeStopped', { error: bridge_error }),
  ].filter((warning) => typeof warning === 'string' && warning !== '') as string[];
}
