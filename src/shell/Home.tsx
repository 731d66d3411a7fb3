import Gear from 'lucide-react/icons/settings';
import { lazy, Suspense } from 'react';
import '../i18n/en/app-shell';
import '../i18n/en/app-wallet';
import { useT } from '../i18n/translate';
import { isDesktop } from '../platform/platformKind';
import { ConnectionButton } from '../screens/ConnectionButton';
import { IconButton } from '../ui/IconButton';
import { LanguageButton, LanguageInline, LanguageNotice } from '../ui/LanguagePicker';
import { LinkButton } from '../ui/LinkButton';
import { navigate } from '../ui/route';
import { Scale } from '../ui/Scale';
import { TopLine } from '../ui/TopLine';

const SettingsPane = lazy(async () => ({ default: (await import('../screens/SettingsPane')).SettingsPane }));

export function Home({ settings }: { settings: boolean }) {
  const t = useT();
  return (
    <>
      <TopLine>
        {isDesktop() && !settings && <IconButton icon={Gear} label={t('app.settingsAria')} onClick={() => navigate('/settings')} />}
        <ConnectionButton />
        <LanguageButton compact />
      </TopLine>
      {settings ? <Settings /> : <Welcome />}
    </>
  );
}

function Welcome() {
  const t = useT();
  return (
    <main className="page split opening">
      <div className="reading across">
        <Scale dark />
      </div>
      <section className="stack">
        <LanguageInline />
        <div className="stack stack-close">
          <h1 className="display">{t('onboard.welcome')}</h1>
          <p className="quiet">{t('onboard.welcomeIntro')}</p>
        </div>
        <LanguageNotice />
      </section>
    </main>
  );
}

function Settings() {
  const t = useT();
  return (
    <main className="page narrow">
      <h1 className="unseen">{t('app.settingsAria')}</h1>
      <div className="helpers">
        <LinkButton onClick={() => navigate('/')}>{t('app.backToWallet')}</LinkButton>
      </div>
      <Suspense>
        <SettingsPane />
      </Suspense>
    </main>
  );
}
