// What rows of the settings say while they are closed.
import { listWallets } from '../../connection/walletRegistry';
import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import '../../i18n/en/app-shell';
import { t } from '../../i18n/translate';
import { connectionFacts } from '../connect/connectionFacts';
import { connectionWay } from '../connect/connectionModel';

export function walletCountText(): string {
  return t('walletCountLabel.wallets', { count: listWallets().length });
}

/** Who can see what this wallet asks for. */
export function networkPrivacySummary(): string {
  const way = connectionWay(connectionFacts());
  return t(way === 'browser' ? 'connectionButton.labelBrowser' : `networkPrivacyLabel.${way}`);
}
