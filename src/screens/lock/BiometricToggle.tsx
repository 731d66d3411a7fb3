import { type MouseEvent, useEffect, useState } from 'react';
import { biometricAvailable, enableBiometricUnlock } from '../../custody/biometrics';
import { biometricUnlockEnabled, disableBiometricUnlock } from '../../custody/fingerprintLink';
import { appLockKind } from '../../custody/vault';
import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { TextField } from '../../ui/Field';
import { useTask } from '../../ui/useTask';

/** Links a fingerprint to the app lock. Shows nothing where there is no reader. */
export function BiometricToggle() {
  const t = useT();
  const [hasReader, setHasReader] = useState(false);
  const [view, setView] = useState<'off' | 'on' | 'link'>(() => (biometricUnlockEnabled() ? 'on' : 'off'));
  const { busy, run } = useTask();
  useEffect(() => void biometricAvailable().then(setHasReader), []);
  const isPin = appLockKind() === 'pin';
  async function turnOff(): Promise<void> {
    await disableBiometricUnlock();
    setView('off');
  }

  if (!hasReader) return null;
  if (view === 'link') return <LinkForm isPin={isPin} onDone={() => setView('on')} onCancel={() => setView('off')} />;
  if (view === 'on') {
    return (
      <>
        <p className="note">
          <RichText of="biometricToggle.isOn" />
        </p>
        <Button disabled={busy} onClick={() => void run(turnOff)}>
          {t('biometricToggle.turnOff')}
        </Button>
      </>
    );
  }
  return (
    <>
      <p className="note">{t(isPin ? 'biometricToggle.offerPin' : 'biometricToggle.offerPassphrase')}</p>
      <Button onClick={() => setView('link')}>{t('biometricToggle.enable')}</Button>
    </>
  );
}

function LinkForm({ isPin, onDone, onCancel }: { isPin: boolean; onDone: () => void; onCancel: () => void }) {
  const t = useT();
  const [secret, setSecret] = useState('');
  const { busy, error, run } = useTask();

  async function link(): Promise<void> {
    const linked = await enableBiometricUnlock(secret);
    setSecret(''); // the next try would be typed behind it
    if (!linked) throw new Error(t(isPin ? 'biometricToggle.wrongPin' : 'biometricToggle.wrongPassphrase'));
    onDone();
  }
  function submit(event: MouseEvent): void {
    event.preventDefault();
    void run(link);
  }

  return (
    <form className="stack">
      <p className="note">{t(isPin ? 'biometricToggle.linkIntroPin' : 'biometricToggle.linkIntroPassphrase')}</p>
      <TextField
        label={t(isPin ? 'biometricToggle.currentPin' : 'biometricToggle.currentPassphrase')}
        unsaved
        pin={isPin}
        disabled={busy}
        value={secret}
        onChange={setSecret}
        error={error}
      />
      <Button type="submit" kind="primary" busy={busy} disabled={!secret} onClick={submit}>
        {t(busy ? 'biometricToggle.linking' : 'biometricToggle.enable')}
      </Button>
      <Button disabled={busy} onClick={onCancel}>
        {t('biometricToggle.cancel')}
      </Button>
    </form>
  );
}
