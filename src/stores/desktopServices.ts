// The services that the desktop host runs for the user: node, wallet service, miners, explorer.
import { inTime } from '../connection/inTime';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { callHost } from '../platform/desktopHost';
import type {
  ComponentSelection,
  DualMiningArgs,
  HostAccess,
  HostCommands,
  NodePreset,
  ServiceName,
  SoloMiningArgs,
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
  config: () => inTime(ask('control_config')),
  nodeStatus: () => inTime(ask('node_status')),
  walletdStatus: () => inTime(ask('walletd_status')),
  miningStatus: () => inTime(ask('mining_status')),
  selfHostStatus: () => inTime(ask('self_host_status')),
  localNetworkInfo: () => inTime(ask('local_network_info')),
  /** The newest lines, oldest first. */
  logs: (service: ServiceName, limit = 200) => inTime(ask('service_logs', { service, limit })),
  setEngineLogLevel: (verbose: boolean) => ask('set_engine_log_level', { verbose }),
  install: (selection: ComponentSelection) => ask('install_local_components', { selection }),

  startNode: (preset: NodePreset, publicP2p: boolean) => ask('start_node_preset', { preset, publicP2p }),
  stopNode: () => ask('stop_node'),
  setNodeOptions: (publicP2p: boolean, preset: NodePreset) => ask('set_node_options', { publicP2p, preset }),

  startSolo: (args: SoloMiningArgs) => ask('start_solo_mining', args),
  /** Vesh together with Kaspa. */
  startDual: (args: DualMiningArgs) => ask('start_dual_mining', args),
  stopMining: () => ask('stop_mining'),
  startCpuMiner: (threads: number, miningAddress: string) => ask('start_cpu_miner', { threads, miningAddress }),
  stopCpuMiner: () => ask('stop_cpu_miner'),

  startExplorer: () => ask('start_explorer_backend'),
  stopExplorer: () => ask('stop_explorer_backend'),
  setHostAccess: (access: HostAccess) => ask('set_host_access', access),
  setAutostart: (enabled: boolean) => ask('set_desktop_autostart', { enabled }),
};
