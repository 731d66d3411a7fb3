// Ports and local addresses that the app, its shells and the services beside them agree on.

export const WALLETD_PORT = 8501;
export const STRATUM_PORT = 5555;
export const BRIDGE_DASHBOARD_PORT = 18_114;
export const LOCAL_NODE_RPC_PORT = 16_810;
export const LOCAL_NODE_P2P_PORT = 16_811;
export const LOCAL_NODE_RPC_ADDR = `127.0.0.1:${LOCAL_NODE_RPC_PORT}`;
export const LOCAL_KASPA_NODE_ADDR = '127.0.0.1:16110';

/** An example, shown in empty fields. */
export const NODE_ADDR_PLACEHOLDER = '192.168.1.20:16110';
