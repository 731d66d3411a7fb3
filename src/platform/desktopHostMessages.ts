// What the app and the desktop host say to each other. Commands take one object of arguments or none.

/** The bridge that the desktop shell puts on the global object. A refusal rejects with a text for the user. */
export interface DesktopBridge {
  invoke(command: string, args?: object): Promise<unknown>;
  /** Gives the function that ends it. */
  listen(event: string, listener: (payload: unknown) => void): Promise<() => void>;
  /** In the system's browser. */
  openUrl(url: string): Promise<void>;
}

/** Each command: what it takes, and what it answers. */
export interface HostCommands {
  wallet_config: () => WalletConfig;
  set_fast_sync: (args: { on: boolean; url: string }) => WalletConfig;
  set_node_source: (args: { mode: NodeMode; nodeAddr: string | null; nodeBinary: null }) => WalletConfig;
  unlock: (args: { passphrase: string }) => WalletConfig;
  set_passphrase: (args: { passphrase: string }) => WalletConfig;
  restore_backup: (args: { path: string; backupPassphrase: string; passphrase: string }) => WalletConfig;

  vault_status: () => VaultStatus;
  lock_wallet: () => void;
  forget_wallet: (args: { token: string | null }) => void;

  backup_wallet: (args: { backupPassphrase: string }) => SavedFile;
  write_backup: (args: { contents: string }) => SavedFile;
  list_backups: () => string[];
  read_backup_file: (args: { path: string }) => string;
  reveal_path: (args: { path: string }) => void;

  wallet_api_request: (args: WalletApiRequest) => WalletApiAnswer;
  public_explorer_get: (args: { path: string }) => unknown;

  diag_config: () => DiagConfig;
  diag_append: (args: { lines: readonly string[] }) => void;
  diag_set_level: (args: { level: DiagLevel }) => void;
  /** Writes the header, then the stored lines. */
  diag_export: (args: { header: string }) => { path: string };
  diag_stats: () => StoredLogStats;
  diag_clear: () => void;

  control_config: () => ControlConfig;
  node_status: () => NodeStatus;
  walletd_status: () => WalletdStatus;
  mining_status: () => MiningStatus;
  self_host_status: () => SelfHostStatus;
  local_network_info: () => LocalNetworkInfo;
  /** The newest lines, oldest first. */
  service_logs: (args: { service: ServiceName; limit: number }) => ServiceLogLine[];

  install_local_components: (args: { selection: ComponentSelection }) => void;
  start_node_preset: (args: { preset: NodePreset; publicP2p: boolean }) => void;
  set_node_options: (args: { publicP2p: boolean; preset: NodePreset }) => void;
  stop_node: () => void;
  start_solo_mining: (args: SoloMiningArgs) => void;
  start_dual_mining: (args: DualMiningArgs) => void;
  stop_mining: () => void;
  start_cpu_miner: (args: { threads: number; miningAddress: string }) => void;
  stop_cpu_miner: () => void;
  start_explorer_backend: () => void;
  stop_explorer_backend: () => void;
  set_host_access: (args: HostAccess) => void;
  set_desktop_autostart: (args: { enabled: boolean }) => void;
  set_engine_log_level: (args: { verbose: boolean }) => void;
  set_tray_labels: (args: { open: string; quit: string }) => void;
}

/** Events, and what comes with them. */
export interface HostEvents {
  'download-progress': DownloadProgress;
  /** One of the host's services changed; the payload says nothing. */
  'service-state': unknown;
  'service-log': ServiceLogLine;
  /** One record of the host's own log, as JSON text. */
  'diag-line': string;
}

export type ServiceName = 'wallet-engine' | 'vesh-node' | 'stratum-bridge';
export type NodeMode = 'local' | 'custom' | 'remote';
export type NodePreset = 'mining' | 'shielded' | 'archival';
/** Whose node the miners work with: the one that the host runs, or another of the user's. */
export type MiningNode = 'local' | 'custom';

export interface WalletConfig {
  base: string;
  wallet_bearer: string;
  token: string;
  /** DAA score; 0 for none. */
  birthday: number;
  /** Left out where the host does not offer it. */
  fast_sync?: boolean;
  chain_files_url: string;
  mode: NodeMode;
  node_addr: string;
  node_running: boolean;
  node_binary: string | null;
}

export interface VaultStatus {
  /** "watchonly": the host holds a viewing key only; the spending key lives in the app. */
  state: 'encrypted' | 'plaintext' | 'missing' | 'watchonly';
  unlocked: boolean;
}

export interface SavedFile {
  path: string;
  folder: string;
}

export interface WalletApiRequest {
  method: string;
  path: string;
  body: object | null;
  walletToken: string;
  timeoutMs: number;
  /** Null for the host's own wallet service, which also gets the host's credential. */
  base: string | null;
}

export interface WalletApiAnswer {
  status: number;
  body?: string;
}

/** How much the user wants logged. */
export type DiagLevel = 'off' | 'normal' | 'verbose';

/** How the platform keeps the log; the phone shell answers the same. */
export interface DiagConfig {
  salt: string;
  level: DiagLevel;
  procUptimeMs: number;
  startKind?: string;
  env?: Record<string, unknown>;
  /** The run before this one did not end by itself. */
  prevUnclean?: boolean;
  /** Asks for the scripted walk through the app. */
  tour?: boolean;
}

export interface StoredLogStats {
  files: number;
  bytes: number;
}

export interface ComponentSelection {
  vesh: boolean;
  bridge: boolean;
  kaspa: boolean;
}

export interface DownloadProgress {
  component: string;
  phase: string;
  /** Bytes. */
  received: number;
  total?: number;
}

/** Addresses of nodes are left out where the host runs the node. */
export interface MiningArgs {
  stratumPort: number;
  minShareDiff: number;
  veshMode: MiningNode;
  veshNodeAddr?: string;
}

export interface SoloMiningArgs extends MiningArgs {
  payoutAddress: string;
}

export interface DualMiningArgs extends MiningArgs {
  veshPayout: string;
  kaspaPayout: string;
  kaspaMode: MiningNode;
  kaspaNodeAddr?: string;
}

export interface HostAccess {
  walletAccess: SelfHostStatus['wallet_access'];
  walletAccessPort: number;
  walletPublicUrl: string;
  nodeLanRpc: boolean;
  nodePublicP2p: boolean;
}

export interface ControlConfig {
  components: {
    vesh_node: boolean;
    vesh_node_update_available: boolean;
    bridge: boolean;
    bridge_update_available: boolean;
    kaspa_node: boolean;
    vesh_miner: boolean;
  };
  settings: {
    node_preset?: NodePreset;
    node_public_p2p: boolean;
    node_lan_rpc: boolean;
    stratum_port: number;
    min_share_diff: number;
    mining_node_mode: MiningNode;
    mining_node_addr: string;
    kaspa_mode: MiningNode;
    kaspa_payout?: string;
    kaspa_node_addr: string;
  };
  /** Left out counts as supported. */
  dual_mining_supported?: boolean;
  /** The releases that can be installed. */
  vesh_release?: string;
  bridge_release?: string;
  data_dir: string;
}

export interface NodeStatus {
  running: boolean;
  /** The host runs this node and may stop it. */
  managed: boolean;
  pid?: number;
  /** The process runs, but does not answer. */
  error?: string;
  last_exit?: string;
  is_synced?: boolean;
  /** Percent. */
  sync_progress?: number;
  /** Left out counts as complete. */
  history_complete?: boolean;
  history_from_daa?: number;
  rpc_addr?: string;
  block_count?: number;
  daa_score?: number;
  peer_count?: number;
  mempool_size?: number;
  disk_bytes?: number;
}

export interface WalletdStatus {
  running: boolean;
  starting?: boolean;
  error?: string;
  /** A `NodeMode`; any other value counts as "remote". */
  node_source: string;
  /** Only false means that it is trying to connect again. */
  node_connected?: boolean;
  /** Percent. */
  scanning_progress?: number;
  /** Whole coins. */
  balance?: number | string;
  node_rpc?: string;
}

export interface MiningStatus {
  bridge_running: boolean;
  mode?: 'solo' | 'dual';
  vesh_rpc_connected: boolean;
  vesh_synced: boolean;
  vesh_rpc_error?: string;
  kaspa_rpc_connected: boolean;
  kaspa_synced: boolean;
  kaspa_node_running: boolean;
  kaspa_rpc_error?: string;
  bridge_error?: string;
  active_workers?: number;
  shares_accepted?: number;
  blocks_found?: number;
  kas_blocks_found?: number;
  cpu_miner_running: boolean;
}

export interface SelfHostStatus {
  wallet_access: 'device' | 'lan' | 'wan';
  wallet_access_port: number;
  wallet_public_url: string;
  wallet_access_urls: string[];
  wallet_pairing_uris: string[];
  wallet_access_token?: string;
  wallet_engine_running: boolean;
  /** Empty while locked. */
  wallet_engine_url: string;
  /** A `NodeMode`; any other value counts as "remote". */
  node_mode: string;
  node_rpc: string;
  node_running: boolean;
  node_lan_rpc: boolean;
  node_public_p2p: boolean;
  explorer_installed: boolean;
  explorer_running: boolean;
  explorer_url: string;
  /** Empty for none. */
  explorer_last_exit: string;
  data_dir: string;
  backup_dir: string;
  autostart_enabled: boolean;
}

export type LocalNetworkInfo = { lan_ips: string[] } | { lan_ip: string };

export interface ServiceLogLine {
  service: ServiceName;
  /** "stderr" for errors. */
  stream: string;
  line: string;
  at_unix_ms: number;
}
