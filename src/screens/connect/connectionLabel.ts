// What the connection button says.
import { cachedWalletConfig } from '../../connection/desktopConfig';
import { serviceInUse } from '../../connection/serviceInUse';
import { normalizeBase, walletdBase } from '../../connection/walletdBase';
import '../../i18n/en/start';
import { t } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import { type ConnectionProfile, nodeProfiles, walletdProfiles } from '../../stores/profiles';

/** The saved ones that one can pick from here: nodes for the desktop's own service, services elsewhere. */
export const savedConnections = () => (isDesktop() ? nodeProfiles : walletdProfiles);

/** The saved entry that is in use. */
export function savedConnectionInUse(): ConnectionProfile | undefined {
  const used = normalizeBase(addressInUse());
  return savedConnections()
    .load()
    .find(({ address }) => normalizeBase(address) === used);
}

function addressInUse(): string {
  const service = serviceInUse();
  if (service === 'phone' || service === 'browser') return '';
  if (service !== 'computer') return walletdBase();
  const config = cachedWalletConfig();
  return config?.mode === 'custom' ? config.node_addr : '';
}

export function connectionLabel(): string {
  const service = serviceInUse();
  switch (service) {
    case 'phone':
      return t('connectionButton.labelOnPhone');
    case 'browser':
      return t('connectionButton.labelBrowser');
    case 'tor':
      return t('connectionButton.labelTor');
    case 'public':
      return t(isDesktop() ? 'connectionButton.labelPublicService' : 'connectionButton.labelWeb');
    case 'own':
      return savedConnectionInUse()?.name ?? t('connectionButton.labelMyWalletd');
    case 'computer': {
      const mode = cachedWalletConfig()?.mode ?? 'remote';
      if (mode === 'remote') return t('connectionButton.labelThisComputer');
      return savedConnectionInUse()?.name ?? t('connectionButton.labelMyNode');
    }
    default:
      return service satisfies never;
  }
}
