import { type FormEvent, Suspense, useState } from 'react';
import { previousWalletToken } from '../../connection/walletRegistry';
import '../../i18n/en/app-wallet';
import { useT } from '../../i18n/translate';
import { reloadWhenIdle } from '../../stores/engineBusy';
import { dropUnusedWallet } from '../../stores/eraseWallet';
import { isViewKey } from '../../stores/links';
import { addWatchOnlyWallet } from '../../stores/watchOnly';
import { BackButton } from '../../ui/BackButton';
import { Button } from '../../ui/Button';
import { readClipboardText } from '../../platform/clipboard';
import { Hint } from '../../ui/Field';
import { later } from '../../ui/later';
import { LinkButton } from '../../ui/LinkButton';
import { Opening } from '../../ui/Opening';
import { navigate } from '../../ui/route';
import { takeFocus } from '../../ui/takeFocus';
import { useTask } from '../../ui/useTask';
import { SeedTextArea } from '../../ui/SeedTextArea';
import { SyncDestination } from '../connect/SyncDestination';

const QrScanner = later(async () => (await import('../../ui/QrScanner')).QrScanner, { ahead: false });

/** A viewing key, and from where to scan, in a key or a link that somebody sent. */
export function readViewKeyText(text: string): { key: string; birthday: number } | undefined {
  const whole = text.replace(/[\s\p{Cf}]/gu, ''); // mails break long lines
  const said = (name: string) => new RegExp(`${name}=([^&]*)`).exec(whole)?.[1];
  const key = said('key') ?? whole;
  const birthday = Math.floor(Number(said('b')));
  return isViewKey(key) ? { key, birthday: birthday > 0 && Number.isFinite(birthday) ? birthday : 0 } : undefined;
}

export function WatchWallet({ onBack }: { onBack: () => void }) {
  const t = useT();
  const [text, setText] = useState('');
  const [scanning, setScanning] = useState(false);
  const { busy, error, run, refuse } = useTask();

  function submit(event: FormEvent): void {
    event.preventDefault();
    const found = readViewKeyText(text);
    if (found) void run(() => addWatchOnlyWallet(found.key, found.birthday).then(open));
    else refuse(t('onboard.errNotViewKey'));
  }
  function open(): void {
    dropUnusedWallet(previousWalletToken()); // "Add separate wallet" had made room for this one
    navigate('/', { replace: true }); // it may have been added in the settings
    void reloadWhenIdle();
  }
  async function paste(): Promise<void> {
    const read = await readClipboardText();
    if (read.ok) setText(read.text);
    refuse(read.ok ? '' : t('onboard.errClipboardWatch'));
  }

  return (
    <main className="page narrow">
      <h1 className="title" ref={takeFocus}>
        {t('onboard.watchTitle')}
      </h1>
      <p className="quiet">{t('onboard.watchIntro')}</p>
      <SyncDestination />
      <form className="stack" onSubmit={submit}>
        <SeedTextArea
          label={t('onboard.viewKeyLabel')}
          placeholder={t('onboard.viewKeyPlaceholder')}
          helpers={
            <>
              <LinkButton onClick={() => setScanning(true)}>{t('onboard.scanQr')}</LinkButton>
              <LinkButton onClick={() => void paste()}>{t('onboard.paste')}</LinkButton>
            </>
          }
          value={text}
          onChange={setText}
          error={error}
        />
        <Hint tone="warn">{t('onboard.viewKeyWarn')}</Hint>
        <Button type="submit" kind="primary" busy={busy} disabled={!text.trim()}>
          {t('onboard.watchThis')}
        </Button>
        <BackButton disabled={busy} onClick={onBack}>
          {t('onboard.back')}
        </BackButton>
      </form>
      {scanning && (
        <Suspense fallback={<Opening />}>
          <QrScanner
            onResult={(found) => {
              setText(found);
              setScanning(false);
            }}
            onClose={() => setScanning(false)}
          />
        </Suspense>
      )}
    </main>
  );
}
