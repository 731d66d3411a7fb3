import { useEffect, useState } from 'react';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import {
  backgroundPromptSupported,
  neverAskBackgroundPermission,
  openBatteryOptimisationSettings,
  shouldAskBackgroundPermission,
} from '../../stores/backgroundPermission';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';

/** Asks once each time the wallet is opened, where the phone's own wallet service would fall behind otherwise. */
export function BackgroundPermissionPrompt() {
  const t = useT();
  const [view, setView] = useState<'closed' | 'question' | 'no screen'>('closed');
  const close = () => setView('closed');
  useEffect(() => {
    if (!backgroundPromptSupported()) return undefined;
    let isGone = false;
    void shouldAskBackgroundPermission().then((ask) => {
      if (ask && !isGone) setView('question');
    });
    return () => {
      isGone = true;
    };
  }, []);

  if (view === 'closed') return null;
  return (
    <Dialog scope="background-permission" title={t('backgroundPermission.title')} onClose={close} onBack={() => {}}>
      <p className="note">{t('backgroundPermission.body')}</p>
      {view === 'no screen' && (
        <p className="note" role="status">
          {t('backgroundPermission.noScreen')}
        </p>
      )}
      <div className="stack stack-close">
        <Button
          kind="primary"
          onClick={() => void openBatteryOptimisationSettings().then((opened) => setView(opened ? 'closed' : 'no screen'))}
        >
          {t('backgroundPermission.enable')}
        </Button>
        <Button onClick={close}>{t('backgroundPermission.later')}</Button>
        <Button onClick={() => void neverAskBackgroundPermission(true).then(close)}>{t('backgroundPermission.never')}</Button>
      </div>
    </Dialog>
  );
}
