// What the connection button says, and which way to connect is the one in use.
import '../../i18n/en/app-shell';
import type { WalletConfig } from '../../platform/desktopHostMessages';
import type { MessageKey } from '../../i18n/translate';
import type { ConnectionProfile } from '../../stores/profiles';

export interface ConnectionFacts {
  desktop: boolean;
  /** The wallet service in use is the desktop host's own, whatever its address looks like. */
  hostsOwn: boolean;
  /** The wallet service in use. */
  base: string;
  onion: boolean;
  onPhone: boolean;
  inBrowser: boolean;
  /** Of the public wallet service. */
  publicHost: string;
  config?: WalletConfig | undefined;
  profiles: readonly ConnectionProfile[];
}

const plain = (address: string) => address.toLowerCase().replace(/\/$/, '');

/** The saved entry that is in use. */
export function matchedProfile({ desktop, base, config, profiles }: ConnectionFacts): ConnectionProfile | undefined {
  const used = plain(desktop ? (config?.node_addr ?? '') : base);
  return used ? profiles.find(({ address }) => plain(address) === used) : undefined;
}

export function isPublicService({ hostsOwn, base, onion, publicHost }: ConnectionFacts): boolean {
  return !onion && !hostsOwn && (base.endsWith('/daemon') || (publicHost !== '' && base.toLowerCase().includes(publicHost)));
}

export type ConnectionWay = 'phone' | 'browser' | 'tor' | 'public' | 'custom';

export function connectionWay(facts: ConnectionFacts): ConnectionWay {
  if (facts.onPhone) return 'phone';
  if (facts.inBrowser) return 'browser';
  if (facts.onion) return 'tor';
  return isPublicService(facts) ? 'public' : 'custom';
}

/** A text's key, or the name that the user gave. */
export function connectionLabel(facts: ConnectionFacts): { key: MessageKey } | { name: string } {
  const { desktop, onion, onPhone, inBrowser, config } = facts;
  const named = (fallback: MessageKey) => {
    const profile = matchedProfile(facts);
    return profile ? { name: profile.name } : { key: fallback };
  };
  if (desktop) {
    if (onion) return { key: 'connectionButton.labelTor' };
    if (isPublicService(facts)) return { key: 'connectionButton.labelPublicService' };
    if (config?.mode === 'local') return { key: 'connectionButton.labelMyNode' };
    return config?.mode === 'custom' ? named('connectionButton.labelMyNode') : { key: 'connectionButton.labelThisComputer' };
  }
  if (onPhone) return { key: 'connectionButton.labelOnPhone' };
  if (inBrowser) return { key: 'connectionButton.labelBrowser' };
  if (onion) return { key: 'connectionButton.labelTor' };
  return isPublicService(facts) ? { key: 'connectionButton.labelWeb' } : named('connectionButton.labelMyWalletd');
}
