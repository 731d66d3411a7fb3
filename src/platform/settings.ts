// What a deployment sets at build time: every host and address that the app knows. A value that begins with "/" is
// completed with the page's own origin; an empty one, the default, switches its feature off.
import { parseUrl } from './parseUrl';

export const settings = {
  /** Public wallet service. */
  walletService: address(import.meta.env.VITE_WALLET_SERVICE),
  /** The same service over Tor. */
  onionService: address(import.meta.env.VITE_ONION_SERVICE),
  /** Chain data and submission for the wallet that runs in this browser. */
  chainGateway: address(import.meta.env.VITE_CHAIN_GATEWAY),
  /** Block explorer API. Without one, the app has no explorer. */
  explorer: address(import.meta.env.VITE_EXPLORER),
  /** Pages for people: the block explorer, whose live view the app shows in a frame, and the source code of this app. */
  explorerSite: address(import.meta.env.VITE_EXPLORER_SITE),
  sourceCode: address(import.meta.env.VITE_SOURCE_CODE),
  /** Says what a coin costs, at /api/otc/price. */
  priceFeed: address(import.meta.env.VITE_PRICE_FEED),
  /** Folder of the desktop releases, with a "/" at its end; "releases.json" in it lists them. */
  downloads: address(import.meta.env.VITE_DOWNLOADS),
  /** Folder of files with the chain's history, without a "/" at its end: wallet services catch up faster with them. */
  chainFiles: address(import.meta.env.VITE_CHAIN_FILES),
  /** Hosts of the same files for the wallet that runs in this browser, in the order to try them. */
  chainMirrors: [address(import.meta.env.VITE_CHAIN_MIRROR), address(import.meta.env.VITE_CHAIN_FILES)].filter(Boolean),
  /** The network's public key, in hexadecimal: it signs those files. */
  networkKey: import.meta.env.VITE_NETWORK_KEY ?? '',
  /** Where the chat's messages are kept and handed on: a relay of the public protocol, over a web socket. */
  chatRelay: address(import.meta.env.VITE_CHAT_RELAY).replace(/^http/, 'ws'),
  /** Nodes that a phone's own wallet service may use (host:port), the first by default; and those of former releases. */
  publicNodes: list(import.meta.env.VITE_PUBLIC_NODES),
  formerPublicNodes: list(import.meta.env.VITE_FORMER_PUBLIC_NODES),
  /** List of services around the coin: a JSON document, at /services.v1.json. */
  servicesDirectory: address(import.meta.env.VITE_SERVICES_DIRECTORY),
  /** Pages of the services that the app itself lists: "name=address", set apart by blanks. The others are left out. */
  servicePages: new Map(
    words(import.meta.env.VITE_SERVICE_PAGES).map((page) => {
      const [name = '', ...rest] = page.split('=');
      return [name, address(rest.join('='))];
    }),
  ),
  /** Where phones get the Tor client. */
  orbotPlayStore: address(import.meta.env.VITE_ORBOT_PLAY_STORE),
  orbotAppStore: address(import.meta.env.VITE_ORBOT_APP_STORE),

  /** Domain of this deployment, and further hosts of it. The log may name them; all others it replaces. */
  webDomain: import.meta.env.VITE_WEB_DOMAIN?.toLowerCase() ?? '',
  knownHosts: list(import.meta.env.VITE_KNOWN_HOSTS),
};

/** The host that an address names, as the texts show it; "" for none. */
export function hostOf(url: string): string {
  return parseUrl(url)?.host ?? '';
}

function address(value = ''): string {
  return value.startsWith('/') ? globalThis.location?.origin + value : value;
}

function list(value = ''): readonly string[] {
  return words(value.toLowerCase());
}

function words(value = ''): readonly string[] {
  return value.split(/[\s,]+/).filter(Boolean);
}
