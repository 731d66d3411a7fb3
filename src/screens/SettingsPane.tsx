import { useReducer } from 'react';
import { cachedStatus } from '../connection/statusCache';
import { biometricUnlockEnabled } from '../custody/biometrics';
import { appLockEnabled } from '../custody/vault';
import '../i18n/en/app-settings';
import '../i18n/en/diagnostics';
import { useT } from '../i18n/translate';
import { isDesktop } from '../platform/platformKind';
import { isWatchOnlyWallet } from '../stores/watchOnly';
import { LanguageCard } from '../ui/LanguagePicker';
import { navigate } from '../ui/route';
import { RowButton, Rows, SettingsRow } from '../ui/Rows';
import { Section } from '../ui/Section';
import { AppLockSetting } from './AppLockSetting';
import { AppearanceCard } from './AppearanceCard';
import { NodeSourceSetting } from './NodeSourceSetting';
import { RevealSeedCard } from './RevealSeedCard';
import { walletCountText } from './settingsSummaries';
import { VaultSetting } from './VaultSetting';
import { WalletList } from './WalletList';

export function SettingsPane() {
  const t = useT();
  const [, redraw] = useReducer((times: number) => times + 1, 0);
  return (
    <>
      <Section label={t('settingsPane.sectionSecurity')}>
        <Rows>
          <SettingsRow title={t('settingsPane.appLock')} summary={t(appLockSummary())}>
            <AppLockSetting onChange={redraw} />
          </SettingsRow>
          {!isWatchOnlyWallet() && (
            <SettingsRow title={t('settingsPane.recoverySeed')} summary={t('settingsPane.backUp')}>
              <RevealSeedCard expectedAddress={cachedStatus()?.address} />
            </SettingsRow>
          )}
        </Rows>
      </Section>
      <Section label={t('settingsPane.sectionWallet')}>
        <Rows>
          <SettingsRow title={t('settingsPane.wallets')} summary={walletCountText()}>
            <WalletList />
          </SettingsRow>
          {isDesktop() && (
            <SettingsRow title={t('settingsPane.securityBackup')}>
              <VaultSetting />
            </SettingsRow>
          )}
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

function appLockSummary() {
  if (!appLockEnabled()) return 'settingsPane.off';
  return biometricUnlockEnabled() ? 'settingsPane.fingerprint' : 'settingsPane.on';
}
