import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import {
  backgroundSyncAvailable,
  backgroundSyncEnabled,
  disableBackgroundSync,
  enableBackgroundSync,
} from '../../stores/backgroundSync';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { useTask } from '../../ui/useTask';

/** Checks for payments while the app sleeps. */
export function BackgroundSyncCard() {
  const t = useT();
  const isOn = useStored(backgroundSyncEnabled);
  const { busy, error, run } = useTask();
  const change = () => (isOn ? disableBackgroundSync() : enableBackgroundSync());

  if (!backgroundSyncAvailable()) return null;
  return (
    <div className="stack">
      <p className="note">{t('backgroundSyncCard.intro')}</p>
      {isOn && <p className="note">{t('backgroundSyncCard.onNote')}</p>}
      {error && <ErrorText>{error}</ErrorText>}
      <Button kind={isOn ? undefined : 'primary'} busy={busy} onClick={() => void run(change)}>
        {t(isOn ? 'backgroundSyncCard.turnOff' : 'backgroundSyncCard.turnOn')}
      </Button>
    </div>
  );
}
