import { cachedStatus } from '../connection/statusCache';
import '../i18n/en/app-settings';
import '../i18n/en/diagnostics';
import { useT } from '../i18n/translate';
import { isDesktop } from '../platform/platformKind';
import { isWatchOnlyWallet } from '../stores/watchOnly';
import { LanguageCard } from '../ui/LanguagePicker';
import { navigate } from '../ui/route';
import { RowButton, Rows, SettingsRow } from '../ui/Rows';
import { Section } from '../ui/Section';
import { AppearanceCard } from './AppearanceCard';
import { NodeSourceSetting } from './NodeSourceSetting';
import { RevealSeedCard } from './RevealSeedCard';
import { walletCountText } from './settingsSummaries';
import { WalletList } from './WalletList';

export function SettingsPane() {
  const t = useT();
  return (
    <>
      {!isWatchOnlyWallet() && (
        <Section label={t('settingsPane.sectionSecurity')}>
          <Rows>
            <SettingsRow title={t('settingsPane.recoverySeed')} summary={t('settingsPane.backUp')}>
              <RevealSeedCard expectedAddress={cachedStatus()?.address} />
            </SettingsRow>
          </Rows>
        </Section>
      )}
      <Section label={t('settingsPane.sectionWallet')}>
        <Rows>
          <SettingsRow title={t('settingsPane.wallets')} summary={walletCountText()}>
            <WalletList />
          </SettingsRow>
          {isDesktop() && (
            <SettingsRow title={t('settingsPane.walletNode')}>
              <NodeSourceSetting />
            </SettingsRow>
          )}
        </Rows>
      </Section>
      <Section label={t('settingsPane.sectionPreferences')}>
        <Rows>
          <SettingsRow title={t('settingsPane.accentColor')}>
            <AppearanceCard />
            <LanguageCard />
          </SettingsRow>
          <RowButton title={t('diagnostics.open')} leads onClick={() => navigate('/diagnostics')} />
        </Rows>
      </Section>
    </>
  );
}
