import { type FormEvent, useEffect, useState } from 'react';
import { statusNetwork } from '../../connection/answerChecks';
import { listDesktopBackups, readDesktopBackupFile } from '../../connection/desktopConfig';
import type { WalletStatus } from '../../connection/serviceRecords';
import { readBackupFile } from '../../custody/backupFile';
import '../../i18n/en/app-wallet';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import { restoreExtraAccounts } from '../../stores/accountWallets';
import { bringWalletBack } from '../../stores/newWallets';
import { restoringAccounts } from '../../stores/unrestoredAccounts';
import { BackButton } from '../../ui/BackButton';
import { Button } from '../../ui/Button';
import { readClipboardText } from '../../platform/clipboard';
import { ErrorText, Field, Hint, TextArea, TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Select } from '../../ui/Select';
import { takeFocus } from '../../ui/takeFocus';
import { useTask } from '../../ui/useTask';

interface RestoreFromFileProps {
  status: WalletStatus | undefined;
  onBack: () => void;
  onImported: () => void;
}

/** `name`: where no field shows what it is. */
const NOTHING = { name: '', text: '' };

export function RestoreFromFile({ status, onBack, onImported }: RestoreFromFileProps) {
  const t = useT();
  const [file, setFile] = useState(NOTHING);
  /** What the field for text holds, which counts before the file. */
  const [typed, setTyped] = useState(NOTHING);
  const backup = typed.text.trim() ? typed : file;
  const [passphrase, setPassphrase] = useState('');
  const [found, setFound] = useState<string[]>([]);
  const { busy, error, run, refuse } = useTask();
  useEffect(() => {
    if (isDesktop()) listDesktopBackups().then(setFound, () => {}); // a file can still be opened
  }, []);

  async function take(name: string, read: () => Promise<string>, failure: string): Promise<void> {
    try {
      setFile({ name, text: await read() });
      setTyped(NOTHING);
      refuse('');
    } catch {
      refuse(failure);
    }
  }
  async function paste(): Promise<void> {
    const read = await readClipboardText();
    if (read.ok) {
      setTyped({ name: t('onboard.pastedFromClipboard'), text: read.text });
      refuse('');
    } else refuse(t(read.reason === 'empty' ? 'onboard.errClipboardEmpty' : 'onboard.errClipboard'));
  }
  async function restore(): Promise<void> {
    const { seedHex: seed, birthday, accountList } = await readBackupFile(backup.text, passphrase);
    await bringWalletBack(seed, birthday, statusNetwork(status));
    // The wallet is there by now, and takes the place of this screen: it says what is missing.
    await restoringAccounts(accountList, () => restoreExtraAccounts(seed, accountList, birthday));
    onImported();
  }
  function submit(event: FormEvent): void {
    event.preventDefault();
    void run(restore);
  }

  const nameOf = (path: string) => path.split(/[/\\]/).at(-1) ?? path;
  return (
    <main className="page narrow">
      <h1 className="title" ref={takeFocus}>
        {t('onboard.restoreTitle')}
      </h1>
      <p className="note">
        <RichText of="onboard.restoreIntro" />
      </p>
      <form className="stack" onSubmit={submit}>
        {found.length > 0 && (
          <div className="stack stack-close">
            <p className="label">{t('onboard.backupsFound')}</p>
            <Select
              label={t('onboard.backupsFound')}
              value=""
              onChange={(path) => void take(nameOf(path), () => readDesktopBackupFile(path), t('onboard.errReadBackup'))}
            >
              <option value="">{t('onboard.chooseOne')}</option>
              {found.map((path) => (
                <option key={path} value={path}>
                  {nameOf(path)}
                </option>
              ))}
            </Select>
          </div>
        )}
        <Field
          label={t(found.length > 0 ? 'onboard.orOpenFile' : 'onboard.backupFile')}
          hint={backup.name && <Hint tone="ok">{t('onboard.selected', { name: backup.name })}</Hint>}
        >
          {(control) => (
            <input
              {...control}
              className="input"
              type="file"
              accept="application/json,.json"
              onChange={({ target: { files } }) => {
                if (files?.[0]) void take('', () => files[0]!.text(), t('onboard.errReadFile'));
              }}
            />
          )}
        </Field>
        <TextArea
          label={t('onboard.ifText')}
          helpers={<LinkButton onClick={() => void paste()}>{t('onboard.pasteBackup')}</LinkButton>}
          placeholder={t('onboard.restorePlaceholder')}
          code
          rows={3}
          value={typed.text}
          onChange={(text) => setTyped({ name: t('onboard.pasted'), text })}
        />
        <TextField
          label={t('onboard.passphraseLabel')}
          placeholder={t('onboard.passphrasePlaceholder')}
          type="password"
          value={passphrase}
          onChange={setPassphrase}
        />
        {error && <ErrorText>{error}</ErrorText>}
        <Button type="submit" kind="primary" busy={busy} disabled={!backup.text.trim() || !passphrase}>
          {t('onboard.restoreWallet')}
        </Button>
        <BackButton disabled={busy} onClick={onBack}>
          {t('onboard.back')}
        </BackButton>
      </form>
    </main>
  );
}
