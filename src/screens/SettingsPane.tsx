import '../i18n/en/app-settings';
import '../i18n/en/diagnostics';
import { useT } from '../i18n/translate';
import { LanguageCard } from '../ui/LanguagePicker';
import { navigate } from '../ui/route';
import { RowButton, Rows, SettingsRow } from '../ui/Rows';
import { Section } from '../ui/Section';
import { AppearanceCard } from './AppearanceCard';

export function SettingsPane() {
  const t = useT();
  return (
    <Section label={t('settingsPane.sectionPreferences')}>
      <Rows>
        <SettingsRow title={t('settingsPane.accentColor')}>
          <AppearanceCard />
          <LanguageCard />
        </SettingsRow>
        <RowButton title={t('diagnostics.open')} leads onClick={() => navigate('/diagnostics')} />
      </Rows>
    </Section>
  );
}
