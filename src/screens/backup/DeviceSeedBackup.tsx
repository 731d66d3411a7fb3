import { useContext, useEffect, useState } from 'react';
import { revealPath, writeDesktopBackup } from '../../connection/desktopConfig';
import { cachedStatus } from '../../connection/statusCache';
import { listWallets } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import { getDeviceMnemonic, getWalletAccount } from '../../custody/accounts';
import { writeBackupFile } from '../../custody/backupFile';
import { addressBirthday, earliest, earliestBirthday, tokenBirthday } from '../../custody/birthdays';
import { networkOfAddress, recoverySecretFor } from '../../custody/deviceSeeds';
import '../../i18n/en/app-send';
import '../../i18n/en/app-wallet';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { clock } from '../../platform/clock';
import { exportTextFile } from '../../platform/fileExport';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { Button } from '../../ui/Button';
import { CopyButton } from '../../ui/CopyButton';
import { CloseRow } from '../../ui/Rows';
import { NewPassphrase } from './NewPassphrase';
import { RestoreSeedBackup } from './RestoreSeedBackup';

interface Written {
  /** Both empty: it was copied. */
  path: string;
  folder: string;
  text: string;
}

/**
 * Saves the active wallet's key, encrypted; a phrase together with all accounts made from it. `aside`: the main button of
 * the view is another one.
 */
export function DeviceSeedBackup({ aside = false }: { aside?: boolean }) {
  const t = useT();
  const [secret, setSecret] = useState<string>();
  const [written, setWritten] = useState<Written>();
  const [restoring, setRestoring] = useState(false);
  const closeRow = useContext(CloseRow);
  useEffect(() => {
    recoverySecretFor(cachedStatus()?.address ?? undefined).then(setSecret, () => setSecret(''));
  }, []);

  if (restoring) return <RestoreSeedBackup onBack={() => setRestoring(false)} />;
  if (written) {
    const finish = () => {
      setWritten(undefined);
      closeRow(); // the empty form would look as if nothing had been saved
    };
    return <BackupWritten file={written} aside={aside} onDone={finish} />;
  }
  if (secret === undefined) return null;
  if (!secret) return <p className="note">{t('deviceSeedBackup.noKey')}</p>;
  return (
    <div className="stack">
      <p className="note">
        <RichText of="deviceSeedBackup.intro" />
      </p>
      <NewPassphrase
        aside={aside}
        texts={{
          passLabel: t('deviceSeedBackup.passLabel'),
          passPlaceholder: t('deviceSeedBackup.passPlaceholder'),
          confirmLabel: t('deviceSeedBackup.confirmLabel'),
          confirmPlaceholder: t('deviceSeedBackup.confirmPlaceholder'),
          minChars: t('deviceSeedBackup.minChars'),
          mismatch: t('deviceSeedBackup.mismatch'),
        }}
        submit={[
          t(isPhoneApp() ? 'deviceSeedBackup.copyEncrypted' : 'deviceSeedBackup.createFile'),
          t('deviceSeedBackup.encrypting'),
        ]}
        onSubmit={async (passphrase) => {
          const file = await saveBackup(secret, passphrase);
          setWritten(file);
          return file !== undefined;
        }}
      >
        {isDesktop() && <Button onClick={() => setRestoring(true)}>{t('deviceSeedBackup.restore')}</Button>}
      </NewPassphrase>
      <p className="note">{t('deviceSeedBackup.loseWarning')}</p>
    </div>
  );
}

/** Undefined when the user closed the share sheet: nothing was saved. */
async function saveBackup(secret: string, passphrase: string): Promise<Written | undefined> {
  const address = cachedStatus()?.address ?? '';
  const { birthday, accounts } = coverageOf(secret, address);
  const network = networkOfAddress(address);
  const text = await writeBackupFile(secret, passphrase, network, birthday, Math.max(0, ...accounts), accounts);
  if (isDesktop()) return { ...(await writeDesktopBackup(text)), text };

  const name = `vesh-wallet-backup-${Math.floor(clock.now() / 1_000)}.json`;
  const outcome = await exportTextFile(name, 'application/json', text);
  if (outcome === 'cancelled') return undefined;
  return { path: outcome === 'copied' ? '' : name, folder: '', text };
}

/** A phrase brings back all its accounts, from the oldest one's first day. */
function coverageOf(secret: string, address: string): { birthday: number; accounts: number[] } {
  const isShared = secret === getDeviceMnemonic() && getWalletAccount(activeWalletToken() ?? '') !== undefined;
  if (!isShared) return { birthday: earliestBirthday(address || undefined), accounts: [] };
  const wallets = listWallets().filter(({ token }) => getWalletAccount(token) !== undefined);
  return {
    // Where nothing is known of one of them, all is scanned.
    birthday: Math.min(...wallets.map(({ token, address = '' }) => earliest([tokenBirthday(token), addressBirthday(address)]))),
    accounts: wallets.map(({ token }) => getWalletAccount(token)!).filter((account) => account > 0),
  };
}

function BackupWritten({ file, aside, onDone }: { file: Written; aside: boolean; onDone: () => void }) {
  const t = useT();
  const isCopied = !file.path && !file.folder;
  return (
    <div className="stack">
      <p>
        <RichText of={isCopied ? 'deviceSeedBackup.copied' : 'deviceSeedBackup.written'} />
      </p>
      {file.path && <p className="code">{file.path}</p>}
      {isCopied && <CopyButton text={file.text} labels={[t('deviceSeedBackup.copyAgain'), t('seedBackup.copied')]} />}
      {file.folder && (
        <Button onClick={() => void revealPath(file.folder).catch(() => {})}>{t('deviceSeedBackup.openFolder')}</Button>
      )}
      <Button kind={aside ? undefined : 'primary'} onClick={onDone}>
        {t('deviceSeedBackup.done')}
      </Button>
    </div>
  );
}
