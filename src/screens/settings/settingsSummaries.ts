// What rows of the settings say while they are closed.
import { serviceInUse } from '../../connection/serviceInUse';
import { listWallets } from '../../connection/walletRegistry';
import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import '../../i18n/en/start';
import { t } from '../../i18n/translate';

export function walletCountText(): string {
  return t('walletCountLabel.wallets', { count: listWallets().length });
}

/** Who can see what this wallet asks for. */
export function networkPrivacySummary(): string {
  const service = serviceInUse();
  if (service === 'browser') return t('connectionButton.labelBrowser');
  return t(`networkPrivacyLabel.${service === 'computer' || service === 'own' ? 'custom' : service}`);
}
