// The simulated desktop host. It answers every command of the app, and keeps its files in a folder of its own.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { HostCommands, HostEvents, SelfHostStatus } from '../../src/platform/desktopHostMessages';
import { controlOf } from '../control';
import { Refusal, type Routes } from '../http';
import { Components } from './components';
import { DiagnosticsStore } from './diagnosticsStore';
import { StoredTexts } from './files';
import { Access, type OpenPort } from './hostAccess';
import { LocalNode } from './localNode';
import { Mining } from './mining';
import { ServiceLogs } from './serviceLogs';
import { newShell, PageEvents, type Shell } from './shell';
import { Vault } from './vault';
import { WalletEngine } from './walletEngine';

export interface DesktopSurroundings {
  /** For the host's files. */
  folder: string;
  /** Where the local network answers: its wallet service is the host's own. */
  network: string;
  node: { readonly tip: number };
  /** What that service answers, for those to whom the host opens it. */
  wallet: Routes;
  openPort: OpenPort;
}

/** What POST /control may have it do. */
export interface DesktopHost extends Shell {
  offerUpdates: () => void;
  writeLines: (perSecond: number) => void;
}

/** An example: nobody answers there. */
const LAN_IP = '192.168.1.20';
const RELEASE = '1.1.0';

type Commands = {
  [Name in keyof HostCommands]: (
    ...args: Parameters<HostCommands[Name]>
  ) => ReturnType<HostCommands[Name]> | Promise<ReturnType<HostCommands[Name]>>;
};

export async function desktopShell({ folder, network, node, wallet, openPort }: DesktopSurroundings): Promise<DesktopHost> {
  const events = new PageEvents();
  const emit = <Event extends keyof HostEvents>(event: Event, payload: HostEvents[Event]) => events.emit(event, payload);
  const changed = () => emit('service-state', null);
  const tip = () => node.tip;

  const diagnostics = new DiagnosticsStore(join(folder, 'diagnostics'), (line) => emit('diag-line', line));
  const logs = new ServiceLogs((line) => emit('service-log', line));
  const vault = new Vault(folder);
  const kept = new StoredTexts(join(folder, 'host.json'));
  const components = new Components(kept, (progress) => emit('download-progress', progress));
  const localNode = new LocalNode({ tip, changed, write: (line) => logs.write('vesh-node', line) });
  const access = new Access({ localNode, wallet, openPort, kept });
  await access.reopen();
  const mining = new Mining({
    tip,
    localNode,
    payTo: (to) => controlOf(network)('mine', { to }),
    openPort,
    write: (line) => logs.write('stratum-bridge', line),
  });
  const engine = new WalletEngine({
    network,
    tip,
    vault,
    localNode,
    components,
    write: (line) => logs.write('wallet-engine', line),
  });
  let explorerRuns = false;
  let autostart = false;

  async function selfHostStatus(): Promise<SelfHostStatus> {
    const { mode, nodeAddr } = engine.choices;
    const { node_lan_rpc, node_public_p2p } = localNode.settings;
    return {
      ...access.shown(engine.running ? await engine.currentToken() : ''),
      wallet_engine_running: engine.running,
      wallet_engine_url: engine.running ? engine.url : '',
      node_mode: mode,
      node_rpc: nodeAddr,
      node_running: localNode.preset !== undefined,
      node_lan_rpc,
      node_public_p2p,
      explorer_installed: components.installed.vesh,
      explorer_running: explorerRuns,
      explorer_url: `${network}/chain`,
      explorer_last_exit: '',
      data_dir: folder,
      backup_dir: vault.backupFolder,
      autostart_enabled: autostart,
    };
  }

  const commands: Commands = {
    wallet_config: () => engine.config(),
    set_fast_sync({ on, url }) {
      engine.choose({ fastSync: on, chainFilesUrl: url });
      return engine.config();
    },
    set_node_source({ mode, nodeAddr }) {
      engine.readFrom(mode, nodeAddr);
      return engine.config();
    },
    async unlock({ passphrase }) {
      await vault.unlock(passphrase);
      engine.start();
      return engine.config();
    },
    async set_passphrase({ passphrase }) {
      await vault.protect(passphrase);
      return engine.config();
    },
    async restore_backup({ path, backupPassphrase, passphrase }) {
      await vault.restore(path, backupPassphrase, passphrase);
      engine.start();
      return engine.config();
    },

    vault_status: () => vault.status,
    lock_wallet() {
      vault.lock();
      engine.stop();
    },
    forget_wallet: ({ token }) => engine.forget(token),

    backup_wallet: ({ backupPassphrase }) => vault.backUp(backupPassphrase),
    write_backup: ({ contents }) => vault.saveBackup('vesh-wallet-backup', contents),
    list_backups: () => vault.backups(),
    read_backup_file: ({ path }) => vault.readBackup(path),
    reveal_path({ path }) {
      if (!existsSync(path)) throw new Refusal(404, 'There is no such folder.'); // there is no file manager to open it in
    },

    wallet_api_request: (request) => engine.request(request),
    async public_explorer_get({ path }) {
      if (!path.startsWith('/') || path.includes('..')) throw new Refusal(400, 'This is not a path of the explorer.');
      const response = await fetch(`${network}/chain${path}`);
      if (!response.ok) throw new Refusal(502, `The explorer answered ${response.status}.`);
      return response.json();
    },

    diag_config: () => diagnostics.config,
    diag_append: ({ lines }) => diagnostics.append(lines),
    diag_set_level: ({ level }) => diagnostics.setLevel(level),
    diag_export: ({ header }) => ({ path: diagnostics.export(header) }),
    diag_stats: () => diagnostics.stats,
    diag_clear: () => diagnostics.clear(),

    control_config: () => ({
      components: {
        vesh_node: components.installed.vesh,
        vesh_node_update_available: components.updates.vesh,
        bridge: components.installed.bridge,
        bridge_update_available: components.updates.bridge,
        kaspa_node: components.installed.kaspa,
        vesh_miner: components.installed.bridge,
      },
      settings: { ...localNode.settings, ...mining.settings },
      dual_mining_supported: true,
      vesh_release: RELEASE,
      bridge_release: RELEASE,
      data_dir: folder,
    }),
    node_status: () => localNode.status,
    walletd_status: () => engine.status(),
    mining_status: () => mining.status,
    self_host_status: selfHostStatus,
    local_network_info: () => ({ lan_ips: [LAN_IP] }),
    service_logs: ({ service, limit }) => logs.newest(service, limit),

    async install_local_components({ selection }) {
      const { preset } = localNode;
      await components.install(selection);
      if (selection.vesh && preset) localNode.start(preset); // the new release takes over
      changed();
    },
    start_node_preset({ preset, publicP2p }) {
      requireInstalled('vesh');
      if (preset === 'mining' && engine.choices.mode === 'local') {
        throw new Refusal(409, 'The wallet uses this node. Switch the wallet to the public node first.');
      }
      const runsSo = localNode.preset === preset && localNode.settings.node_public_p2p === publicP2p;
      if (runsSo) return; // mining asks for it each time
      localNode.settings = { ...localNode.settings, node_preset: preset, node_public_p2p: publicP2p };
      localNode.start(preset);
      changed();
    },
    set_node_options({ preset, publicP2p }) {
      localNode.settings = { ...localNode.settings, node_preset: preset, node_public_p2p: publicP2p };
    },
    stop_node() {
      localNode.stop();
      if (engine.choices.mode === 'local') engine.readFrom('remote', null);
      changed();
    },
    async start_solo_mining(args) {
      requireInstalled('bridge');
      await mining.startSolo(args);
      changed();
    },
    async start_dual_mining(args) {
      requireInstalled('bridge');
      await mining.startDual(args);
      changed();
    },
    async stop_mining() {
      await mining.stopBridge();
      changed();
    },
    start_cpu_miner({ miningAddress }) {
      requireInstalled('bridge');
      mining.startCpu(miningAddress);
      changed();
    },
    stop_cpu_miner() {
      mining.stopCpu();
      changed();
    },
    start_explorer_backend() {
      requireInstalled('vesh');
      explorerRuns = true;
      changed();
    },
    stop_explorer_backend() {
      explorerRuns = false;
      changed();
    },
    set_host_access: (choices) => access.set(choices),
    set_desktop_autostart({ enabled }) {
      autostart = enabled;
    },
    set_engine_log_level({ verbose }) {
      engine.verbose = verbose;
    },
    set_tray_labels() {}, // there is no tray
  };

  function requireInstalled(component: keyof typeof components.installed): void {
    if (!components.installed[component]) throw new Refusal(409, 'This is not installed yet.');
  }

  diagnostics.record('host_start', {});
  const shell = newShell('desktop', commands, events, async () => {
    logs.writeAlong(0);
    engine.stop();
    localNode.stop();
    mining.stopCpu();
    await Promise.all([mining.stopBridge(), access.close()]);
    diagnostics.close();
  });
  return {
    ...shell,
    offerUpdates() {
      const { vesh, bridge } = components.installed;
      components.updates = { vesh, bridge };
      changed();
    },
    writeLines: (perSecond) => logs.writeAlong(perSecond),
  };
}
