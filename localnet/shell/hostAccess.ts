// Who else may reach the services of the simulated desktop host. Its local network is this machine alone.
import { randomBytes } from 'node:crypto';
import type { HostAccess, SelfHostStatus } from '../../src/platform/desktopHostMessages';
import { type Call, Refusal, type Routes, type Server } from '../http';
import type { StoredTexts } from './files';
import type { LocalNode } from './localNode';

type Shown = Pick<
  SelfHostStatus,
  'wallet_access' | 'wallet_access_port' | 'wallet_public_url' | 'wallet_access_urls' | 'wallet_pairing_uris' | 'wallet_access_token'
>;

/** Opens exactly this port, or fails. */
export type OpenPort = (port: number, routes: Routes) => Promise<Server>;

interface Surroundings {
  localNode: LocalNode;
  /** What the wallet service answers. */
  wallet: Routes;
  openPort: OpenPort;
  kept: StoredTexts;
}

/** Not the wallet service's own: beside a local network on its usual ports that one is taken. */
const FIRST_PORT = 8_810;

export class Access {
  readonly #around: Surroundings;
  #token = randomBytes(32).toString('hex');
  #choice: HostAccess['walletAccess'] = 'device';
  #port = FIRST_PORT;
  #publicUrl = '';
  #server: Server | undefined;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** As it was before the host ended: paired phones know the port and the token. */
  async reopen(): Promise<void> {
    const kept = this.#around.kept.get('access');
    if (!kept) return;
    const { token, choice } = JSON.parse(kept) as { token: string; choice: HostAccess };
    this.#token = token;
    await this.set(choice).catch((error: Error) => console.error(`Phones don't reach the desktop's wallet. ${error.message}`));
  }

  async set(choice: HostAccess): Promise<void> {
    const { walletAccess, walletAccessPort, walletPublicUrl, nodeLanRpc, nodePublicP2p } = choice;
    const node = this.#around.localNode;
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
    await this.#serve(walletAccess === 'device' ? undefined : walletAccessPort);
    node.settings = { ...node.settings, node_lan_rpc: nodeLanRpc, node_public_p2p: nodePublicP2p };
    this.#choice = walletAccess;
    this.#port = walletAccessPort;
    this.#publicUrl = walletPublicUrl;
    this.#around.kept.set('access', JSON.stringify({ token: this.#token, choice }));
  }

  async #serve(port: number | undefined): Promise<void> {
    if (port === this.#server?.port) return;
    const { wallet, openPort } = this.#around;
    // Whether there is a wallet service at all, anybody may ask.
    const guarded = Object.entries(wallet).map(([route, answer]) => [
      route,
      (call: Call) => (route === 'GET /health' || this.#admit(call)) && answer!(call),
    ]);
    const next = port && (await openPort(port, Object.fromEntries(guarded)).catch(() => undefined));
    if (port && !next) throw new Refusal(409, `Another program uses port ${port}.`);
    await this.close();
    this.#server = next || undefined;
  }

  #admit({ headers }: Call): true {
    if (headers.authorization !== `Bearer ${this.#token}`) throw new Refusal(401, 'This access token is not valid here.');
    return true;
  }

  async close(): Promise<void> {
    await this.#server?.close();
    this.#server = undefined;
  }

  /** `walletToken`: of the wallet that a phone gets with the pairing link; "" while it is locked. */
  shown(walletToken: string): Shown {
    const choices = {
      wallet_access: this.#choice,
      wallet_access_port: this.#port,
      wallet_public_url: this.#publicUrl,
    };
    if (this.#choice === 'device') return { ...choices, wallet_access_urls: [], wallet_pairing_uris: [] };

    const { origin } = this.#choice === 'wan' ? new URL(this.#publicUrl) : this.#server!;
    const secrets = `token=${this.#token}&wallet=${walletToken}&net=mainnet`;
    return {
      ...choices,
      wallet_access_urls: [origin],
      wallet_pairing_uris: walletToken ? [`vesh+${origin}#${secrets}`] : [],
      wallet_access_token: this.#token,
    };
  }
}
