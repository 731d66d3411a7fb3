// The services that the desktop host runs for the user: node, wallet service, miners, explorer.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { callHost } from '../platform/desktopHost';
import type {
  ComponentSelection,
  HostAccess,
  HostCommands,
  MiningNode,
  NodePreset,
  ServiceName,
} from '../platform/desktopHostMessages';
import { isDesktop } from '../platform/platformKind';

/** Every failure is an error whose message the user can read. */
export async function invokeDesktopService<Command extends keyof HostCommands>(
  command: Command,
  ...args: Parameters<HostCommands[Command]>
): Promise<ReturnType<HostCommands[Command]>> {
  if (!isDesktop()) throw new Error(t('desktopServices.desktopOnly'));
  return callHost(command, ...args);
}

const ask = invokeDesktopService;

export const desktopServices = {
  config: () => ask('control_config'),
  nodeStatus: () => ask('node_status'),
  walletdStatus: () => ask('walletd_status'),
  miningStatus: () => ask('mining_status'),
  selfHostStatus: () => ask('self_host_status'),
  localNetworkInfo: () => ask('local_network_info'),
  /** The newest lines, oldest first. */
  logs: (service: ServiceName, limit = 200) => ask('service_logs', { service, limit }),
  setEngineLogLevel: (verbose: boolean) => ask('set_engine_log_level', { verbose }),
  install: (selection: ComponentSelection) => ask('install_local_components', { selection }),

  startNode: (preset: NodePreset, publicP2p: boolean) => ask('start_node_preset', { preset, publicP2p }),
  stopNode: () => ask('stop_node'),
  setNodeOptions: (publicP2p: boolean, preset: NodePreset) => ask('set_node_options', { publicP2p, preset }),

  startSolo: (stratumPort: number, payoutAddress: string, minShareDiff: number, veshMode: MiningNode, veshNodeAddr?: string) =>
    ask('start_solo_mining', {
      stratumPort,
      payoutAddress,
      minShareDiff,
      veshMode,
      ...(veshNodeAddr !== undefined && { veshNodeAddr }),
    }),
  /** Vesh together with Kaspa. */
  startDual: (
    stratumPort: number,
    veshPayout: string,
    kaspaPayout: string,
    kaspaMode: MiningNode,
    kaspaNodeAddr?: string,
    minShareDiff = 8_192,
    veshMode: MiningNode = 'local',
    veshNodeAddr?: string,
  ) =>
    ask('start_dual_mining', {
      stratumPort,
      veshPayout,
      kaspaPayout,
      kaspaMode,
      ...(kaspaNodeAddr !== undefined && { kaspaNodeAddr }),
      minShareDiff,
      veshMode,
      ...(veshNodeAddr !== undefined && { veshNodeAddr }),
    }),
  stopMining: () => ask('stop_mining'),
  startCpuMiner: (threads: number, miningAddress: string) => ask('start_cpu_miner', { threads, miningAddress }),
  stopCpuMiner: () => ask('stop_cpu_miner'),

  startExplorer: () => ask('start_explorer_backend'),
  stopExplorer: () => ask('stop_explorer_backend'),
  setHostAccess: (access: HostAccess) => ask('set_host_access', access),
  setAutostart: (enabled: boolean) => ask('set_desktop_autostart', { enabled }),
};
