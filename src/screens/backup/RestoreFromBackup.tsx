import { type FormEvent, useState } from 'react';
import { restoreDesktopBackup } from '../../connection/desktopConfig';
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { TextField } from '../../ui/Field';
import { Gate } from '../../ui/Gate';
import { LanguageButton } from '../../ui/LanguagePicker';
import { useTask } from '../../ui/useTask';
import { BackupPath } from './BackupPath';
import { SHORTEST_PASSPHRASE } from './vaultRules';

/** Of the desktop host's wallet. The host reads the file. */
export function RestoreFromBackup({ onDone, onCancel }: { onDone: () => void; onCancel: () => void }) {
  const t = useT();
  const [path, setPath] = useState('');
  const [filePassphrase, setFilePassphrase] = useState('');
  const [passphrase, setPassphrase] = useState('');
  const [again, setAgain] = useState('');
  const { busy, error, run, refuse } = useTask();

  function submit(event: FormEvent): void {
    event.preventDefault();
    if (!path.trim()) refuse(t('restoreFromBackup.errChooseFile'));
    else if (passphrase.length < SHORTEST_PASSPHRASE) refuse(t('restoreFromBackup.errDeviceMin'));
    else if (passphrase !== again) refuse(t('restoreFromBackup.errDeviceMismatch'));
    else void run(() => restoreDesktopBackup(path.trim(), filePassphrase, passphrase).then(onDone));
  }

  return (
    <Gate>
      <LanguageButton compact />
      <form className="stack" onSubmit={submit}>
        <header className="stack stack-close">
          <h1 className="title">{t('restoreFromBackup.title')}</h1>
          <p className="note">{t('restoreFromBackup.intro')}</p>
        </header>
        <BackupPath
          found={t('restoreFromBackup.foundLabel')}
          label={t('restoreFromBackup.pathLabel')}
          orLabel={t('restoreFromBackup.orPastePath')}
          placeholder={t('restoreFromBackup.pathPlaceholder')}
          path={path}
          onChange={setPath}
        />
        <TextField
          type="password"
          label={t('restoreFromBackup.filePassLabel')}
          placeholder={t('restoreFromBackup.filePassPlaceholder')}
          value={filePassphrase}
          onChange={setFilePassphrase}
        />
        <TextField
          type="password"
          label={t('restoreFromBackup.devicePassLabel')}
          placeholder={t('restoreFromBackup.atLeast8')}
          value={passphrase}
          onChange={setPassphrase}
        />
        <TextField
          type="password"
          label={t('restoreFromBackup.confirmLabel')}
          placeholder={t('restoreFromBackup.typeAgain')}
          value={again}
          onChange={setAgain}
          error={error}
        />
        <Button type="submit" kind="primary" busy={busy}>
          {t(busy ? 'restoreFromBackup.restoring' : 'restoreFromBackup.restoreWallet')}
        </Button>
        <Button disabled={busy} onClick={onCancel}>
          {t('restoreFromBackup.back')}
        </Button>
        <p className="note">{t('restoreFromBackup.rebuildNote')}</p>
      </form>
    </Gate>
  );
}
