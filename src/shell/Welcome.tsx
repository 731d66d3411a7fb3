import '../i18n/en/app-wallet';
import { useT } from '../i18n/translate';
import { Brand, Gate } from '../ui/Gate';
import { LanguageInline } from '../ui/LanguagePicker';

export function Welcome() {
  const t = useT();
  return (
    <Gate>
      <Brand />
      <LanguageInline />
      <div className="stack stack-close">
        <h1 className="display">{t('onboard.welcome')}</h1>
        <p className="quiet">{t('onboard.welcomeIntro')}</p>
      </div>
    </Gate>
  );
}
