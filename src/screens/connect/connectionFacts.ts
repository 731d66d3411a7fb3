import { browserWallet } from '../../connection/browserWallet';
import { cachedWalletConfig } from '../../connection/desktopConfig';
import { desktopRemoteBase, walletdBase } from '../../connection/walletdBase';
import { isDesktop } from '../../platform/platformKind';
import { isOnionUrl } from '../../platform/privacyMode';
import { hostOf, settings } from '../../platform/settings';
import { embeddedChosen } from '../../stores/phoneServiceSettings';
import { nodeProfiles, walletdProfiles } from '../../stores/profiles';
import type { ConnectionFacts } from './connectionModel';

/** How the wallet is connected now, as far as the device knows. */
export function connectionFacts(): ConnectionFacts {
  const base = walletdBase();
  return {
    desktop: isDesktop(),
    hostsOwn: isDesktop() && !desktopRemoteBase(),
    base,
    onion: isOnionUrl(base),
    onPhone: embeddedChosen(),
    inBrowser: browserWallet()?.isOn() ?? false,
    publicHost: hostOf(settings.walletService),
    config: cachedWalletConfig(),
    profiles: (isDesktop() ? nodeProfiles : walletdProfiles).load(),
  };
}
