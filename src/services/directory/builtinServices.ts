// The services that the app knows by itself. Where they are is up to the deployment.
import '../../i18n/en/pages';
import { type MessageKey, t } from '../../i18n/translate';
import { settings } from '../../platform/settings';
import type { ServiceEntry, ServiceLink } from './directoryDocument';

/**
 * The texts are message keys here and finished strings in a ServiceEntry, so the list can be a
 * constant while the wording follows the user's language. Id, categories, status and icon have the
 * same form in both and are picked from ServiceEntry, so the compiler refuses a status or icon
 * that the directory's rules don't know. There is no href, because addressOf finds it by the id.
 */
interface BuiltinService extends Pick<ServiceEntry, 'id' | 'categories' | 'status' | 'icon'> {
  name: MessageKey;
  description: MessageKey;
  action: MessageKey;
  /**
   * Translated one by one in builtinServices(). These entries don't pass through
   * validateServiceEntry, so its limits of 8 tags and 40 characters are not checked for them.
   */
  tags: readonly MessageKey[];
  /** Further pages of it. */
  secondary?: readonly { id: string; label: string | { key: MessageKey } }[];
}

/**
 * The order counts: mergeServices puts these into a Map first, where a directory entry with a
 * known id takes over the place of the old one and an unknown id goes to the end. The id is also
 * what settings.servicePages and the routes in directoryModel are looked up by, so renaming
 * 'mining-pools' would cost it both its address and its '/mine' screen. Ids of further pages go
 * through the same address lookup, so one that equals a service's id would get that service's
 * address.
 */
export const BUILTIN_SERVICES: readonly BuiltinService[] = [
  {
    id: 'ai-uncensored',
    name: 'servicesDirectory.aiUncensoredName',
    description: 'servicesDirectory.aiUncensoredDescription',
    action: 'servicesDirectory.aiUncensoredAction',
    categories: ['use'],
    status: 'Live',
    icon: 'bot',
    tags: ['servicesDirectory.tagPayWithVesh', 'servicesDirectory.tagPrivate', 'servicesDirectory.tagAi'],
  },
  {
    id: 'cli-wallet',
    name: 'servicesDirectory.cliWalletName',
    description: 'servicesDirectory.cliWalletDescription',
    action: 'servicesDirectory.cliWalletAction',
    categories: ['store', 'build'],
    status: 'Live',
    icon: 'terminal',
    tags: ['servicesDirectory.tagLocalCustody', 'servicesDirectory.tagSelfHosted', 'servicesDirectory.tagCliApi'],
  },
  {
    id: 'web-wallet',
    name: 'servicesDirectory.webWalletName',
    description: 'servicesDirectory.webWalletDescription',
    action: 'servicesDirectory.webWalletAction',
    categories: ['store'],
    status: 'Live',
    icon: 'wallet',
    tags: ['servicesDirectory.tagWeb', 'servicesDirectory.tagLessSecure'],
  },
  {
    id: 'app-wallet',
    name: 'servicesDirectory.appWalletName',
    description: 'servicesDirectory.appWalletDescription',
    action: 'servicesDirectory.appWalletAction',
    categories: ['store'],
    status: 'Available',
    icon: 'wallet',
    tags: ['servicesDirectory.tagApp', 'servicesDirectory.tagSecure', 'servicesDirectory.tagSelfCustody'],
  },
  {
    id: 'paper-wallet',
    name: 'servicesDirectory.paperWalletName',
    description: 'servicesDirectory.paperWalletDescription',
    action: 'servicesDirectory.paperWalletAction',
    categories: ['store'],
    status: 'Live',
    icon: 'file-key',
    tags: ['servicesDirectory.tagColdStorage', 'servicesDirectory.tagSelfCustody'],
  },
  {
    id: 'explorer',
    name: 'servicesDirectory.explorerName',
    description: 'servicesDirectory.explorerDescription',
    action: 'servicesDirectory.explorerAction',
    categories: ['verify'],
    status: 'Live',
    icon: 'search',
    tags: ['servicesDirectory.tagChainData', 'servicesDirectory.tagNoBalances', 'servicesDirectory.tagSearch'],
  },
  {
    id: 'mining-pools',
    name: 'servicesDirectory.miningPoolsName',
    description: 'servicesDirectory.miningPoolsDescription',
    action: 'servicesDirectory.miningPoolsAction',
    categories: ['earn'],
    status: 'Live',
    icon: 'pickaxe',
    tags: ['servicesDirectory.tagShieldedPayout', 'servicesDirectory.tagMergedMining', 'servicesDirectory.tagStratum'],
    secondary: [
      { id: 'vesh-pool', label: { key: 'servicesDirectory.veshPoolLabel' } },
      { id: 'k1pool', label: 'K1Pool' },
      { id: 'kekpool', label: 'KekPool' },
      { id: 'coreblock', label: 'CoreBlock' },
    ],
  },
  {
    id: 'node-solo-mining',
    name: 'servicesDirectory.nodeSoloMiningName',
    description: 'servicesDirectory.nodeSoloMiningDescription',
    action: 'servicesDirectory.nodeSoloMiningAction',
    categories: ['earn', 'verify'],
    status: 'Live',
    icon: 'server',
    tags: ['servicesDirectory.tagSelfVerified', 'servicesDirectory.tagSelfHosted', 'servicesDirectory.tagCli'],
  },
  {
    id: 'payment-gateway',
    name: 'servicesDirectory.paymentGatewayName',
    description: 'servicesDirectory.paymentGatewayDescription',
    action: 'servicesDirectory.paymentGatewayAction',
    categories: ['build'],
    status: 'Testing',
    icon: 'credit-card',
    tags: ['servicesDirectory.tagWatchOnly', 'servicesDirectory.tagSelfHosted', 'servicesDirectory.tagWooCommerce'],
  },
  {
    id: 'sdk',
    name: 'servicesDirectory.sdkName',
    description: 'servicesDirectory.sdkDescription',
    action: 'servicesDirectory.sdkAction',
    categories: ['build'],
    status: 'Developer preview',
    icon: 'code',
    tags: ['servicesDirectory.tagSdk', 'servicesDirectory.tagRust', 'servicesDirectory.tagTypeScript'],
  },
  {
    id: 'core-source',
    name: 'servicesDirectory.coreSourceName',
    description: 'servicesDirectory.coreSourceDescription',
    action: 'servicesDirectory.coreSourceAction',
    categories: ['build', 'verify'],
    status: 'Live',
    icon: 'git',
    tags: ['servicesDirectory.tagSource', 'servicesDirectory.tagOpen', 'servicesDirectory.tagRust'],
  },
  {
    id: 'whitepaper',
    name: 'servicesDirectory.whitepaperName',
    description: 'servicesDirectory.whitepaperDescription',
    action: 'servicesDirectory.whitepaperAction',
    categories: ['build'],
    status: 'Published',
    icon: 'book',
    tags: ['servicesDirectory.tagDocumentation', 'servicesDirectory.tagProtocol'],
  },
  {
    id: 'community',
    name: 'servicesDirectory.communityName',
    description: 'servicesDirectory.communityDescription',
    action: 'servicesDirectory.communityAction',
    categories: ['build'],
    status: 'Open',
    icon: 'users',
    tags: ['servicesDirectory.tagDiscord', 'servicesDirectory.tagX', 'servicesDirectory.tagSupport'],
    secondary: [{ id: 'x', label: 'X' }],
  },
];

/** In the user's language, with the addresses of this deployment; "" where it has none. */
export function builtinServices(): readonly ServiceEntry[] {
  // What is left in `rest` is categories, status and icon, which need no work. A service without
  // an address stays in the result with href "", since it may still have a screen in the app, and
  // mergeServices decides on that. Further pages have no such second chance and are dropped here:
  // if only 'k1pool' of the four pools has an address, `secondary` holds that one link.
  return BUILTIN_SERVICES.map(({ id, name, description, action, tags, secondary = [], ...rest }) => ({
    ...rest,
    id,
    name: t(name),
    description: t(description),
    action: t(action),
    tags: tags.map((tag) => t(tag)),
    href: addressOf(id),
    secondary: secondary.map(({ id: page, label }) => linkTo(page, label)).filter(({ href }) => href !== ''),
  }));
}

/**
 * A plain string such as 'K1Pool' is a name that reads the same in every language and is used as
 * it stands; an object carries a key that still has to be translated.
 */
const linkTo = (id: string, label: string | { key: MessageKey }): ServiceLink => ({
  label: typeof label === 'string' ? label : t(label.key),
  href: addressOf(id),
});

/**
 * Gives "" and not undefined for an unknown id, because href must be a string and the filters here
 * and in mergeServices compare with "".
 */
function addressOf(id: string): string {
  // For 'app-wallet' a set downloads address wins over a page of its own. With any other id, or
  // with downloads unset, the left side is falsy and the page lookup decides.
  return (id === 'app-wallet' && settings.downloads) || (settings.servicePages.get(id) ?? '');
}
