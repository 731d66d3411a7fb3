// Who reads the chain for the wallet, and so who sees its balance and history. Everything that must know asks here;
// `stores/changeService.ts` changes it.
import { isDesktop } from '../platform/platformKind';
import { isOnionUrl } from '../platform/privacyMode';
import { hostOf, settings } from '../platform/settings';
import { browserWallet } from './browserWallet';
import { embeddedChosen } from './phoneServiceSettings';
import { defaultWalletdBase, desktopRemoteBase, walletdBase } from './walletdBase';

export type Service =
  /** This phone. */
  | 'phone'
  /** This browser. */
  | 'browser'
  /** This computer: the desktop host's own service, whatever its address looks like. */
  | 'computer'
  /** The public service, or any other, behind an onion address. */
  | 'tor'
  | 'public'
  /** Another one, which the user chose. */
  | 'own';

export function serviceInUse(): Service {
  if (embeddedChosen()) return 'phone';
  if (browserWallet()?.isOn()) return 'browser';
  if (isDesktop() && !desktopRemoteBase()) return 'computer';
  const base = walletdBase();
  if (isOnionUrl(base)) return 'tor';
  return isPublicService(base) ? 'public' : 'own';
}

/** The one that this app was built for, or the one beside the web wallet. */
function isPublicService(base: string): boolean {
  const publicHost = hostOf(settings.walletService);
  const isBesidePage = base.endsWith('/daemon') && base === defaultWalletdBase();
  return isBesidePage || (publicHost !== '' && hostOf(base) === publicHost);
}
