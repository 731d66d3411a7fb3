import { useState } from 'react';
import { backupDesktopWallet, revealPath } from '../../connection/desktopConfig';
import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import type { SavedFile } from '../../platform/desktopHostMessages';
import { Button } from '../../ui/Button';
import { NewPassphrase } from './NewPassphrase';

/** Of the wallet store that the desktop host keeps. */
export function DesktopWalletBackup() {
  const t = useT();
  const [written, setWritten] = useState<SavedFile>();
  if (written) {
    return (
      <div className="stack">
        <p>
          <RichText of="backupWallet.written" />
        </p>
        <p className="code">{written.path}</p>
        <Button onClick={() => void revealPath(written.folder).catch(() => {})}>{t('backupWallet.openFolder')}</Button>
        <Button onClick={() => setWritten(undefined)}>{t('backupWallet.makeAnother')}</Button>
      </div>
    );
  }
  return (
    <div className="stack">
      <p className="note">
        <RichText of="backupWallet.intro" />
      </p>
      <NewPassphrase
        texts={{
          passLabel: t('backupWallet.passLabel'),
          passPlaceholder: t('backupWallet.passPlaceholder'),
          confirmLabel: t('backupWallet.confirmLabel'),
          confirmPlaceholder: t('backupWallet.confirmPlaceholder'),
          minChars: t('backupWallet.minChars'),
          mismatch: t('backupWallet.mismatch'),
        }}
        submit={[t('backupWallet.createFile'), t('backupWallet.writing')]}
        onSubmit={async (passphrase) => {
          setWritten(await backupDesktopWallet(passphrase));
          return true;
        }}
      />
      <p className="note">{t('backupWallet.loseWarning')}</p>
    </div>
  );
}
