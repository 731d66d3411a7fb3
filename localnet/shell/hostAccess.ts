// Who else may reach the services of the simulated desktop host. In truth nobody can: it only says so.
import { randomBytes } from 'node:crypto';
import type { HostAccess, SelfHostStatus } from '../../src/platform/desktopHostMessages';
import { WALLETD_PORT } from '../../src/platform/ports';
import { Refusal } from '../http';
import type { LocalNode } from './localNode';

type Shown = Pick<
  SelfHostStatus,
  'wallet_access' | 'wallet_access_port' | 'wallet_public_url' | 'wallet_access_urls' | 'wallet_pairing_uris' | 'wallet_access_token'
>;

/** An example. */
export const LAN_IP = '192.168.1.20';

export class Access {
  readonly #localNode: LocalNode;
  readonly #token = randomBytes(32).toString('hex');
  #choice: HostAccess['walletAccess'] = 'device';
  #port = WALLETD_PORT;
  #publicUrl = '';

  constructor(localNode: LocalNode) {
    this.#localNode = localNode;
  }

  set({ walletAccess, walletAccessPort, walletPublicUrl, nodeLanRpc, nodePublicP2p }: HostAccess): void {
    const node = this.#localNode;
    const { node_lan_rpc, node_public_p2p } = node.settings;
    if (walletAccess !== 'device' && !(walletAccessPort >= 1_024 && walletAccessPort <= 65_535)) {
      throw new Refusal(400, 'Choose a port from 1024 to 65535.');
    }
    if (walletAccess === 'wan' && !(walletPublicUrl.startsWith('https://') && URL.canParse(walletPublicUrl))) {
      throw new Refusal(400, 'Enter the public https:// address.');
    }
    if (node.preset && (nodeLanRpc !== node_lan_rpc || nodePublicP2p !== node_public_p2p)) {
      throw new Refusal(409, 'Stop the node first.');
    }
    node.settings = { ...node.settings, node_lan_rpc: nodeLanRpc, node_public_p2p: nodePublicP2p };
    this.#choice = walletAccess;
    this.#port = walletAccessPort;
    this.#publicUrl = walletPublicUrl;
  }

  /** `walletToken`: of the wallet that a phone gets with the pairing link; "" while it is locked. */
  shown(walletToken: string): Shown {
    const choices = {
      wallet_access: this.#choice,
      wallet_access_port: this.#port,
      wallet_public_url: this.#publicUrl,
    };
    if (this.#choice === 'device') return { ...choices, wallet_access_urls: [], wallet_pairing_uris: [] };

    const url = new URL(this.#choice === 'wan' ? this.#publicUrl : `https://${LAN_IP}:${this.#port}`);
    const secrets = `token=${this.#token}&wallet=${walletToken}&net=mainnet`;
    return {
      ...choices,
      wallet_access_urls: [url.origin],
      wallet_pairing_uris: walletToken ? [`vesh+https://${url.hostname}:${url.port || 443}#${secrets}`] : [],
      wallet_access_token: this.#token,
    };
  }
}
