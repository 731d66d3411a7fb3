import { useEffect, useState } from 'react';
import { desktopVaultStatus, lockDesktopVault } from '../../connection/desktopConfig';
import { getDeviceSeed } from '../../custody/deviceSeeds';
import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import type { VaultStatus } from '../../platform/desktopHostMessages';
import { reloadWhenIdle } from '../../stores/engineBusy';
import { Button } from '../../ui/Button';
import { ConfirmDialog } from '../../ui/ConfirmDialog';
import { DesktopWalletBackup } from '../backup/DesktopWalletBackup';
import { DeviceSeedBackup } from '../backup/DeviceSeedBackup';

/** The vault that the desktop host keeps, and the backup of what this computer holds. */
export function VaultSetting() {
  const t = useT();
  const [state, setState] = useState<VaultStatus['state']>();
  const [locking, setLocking] = useState(false);
  useEffect(() => {
    desktopVaultStatus().then(
      (status) => setState(status.state),
      () => {}, // there is nothing to offer without the host
    );
  }, []);

  function setPassphrase(): void {
    sessionStorage.setItem('vault_setup', '1'); // the start of the app asks for it
    void reloadWhenIdle();
  }
  /** Whatever came of it, the start of the app shows how the vault stands. */
  const reload = () => void reloadWhenIdle();

  if (!state) return null;
  // The host's own backup does not hold a key that is kept in this app, whatever else the vault is.
  const isKeyHere = state === 'watchonly' || getDeviceSeed() !== '';
  return (
    <div className="stack">
      {state === 'plaintext' && (
        <>
          <p className="note">
            <RichText of="vaultSetting.plaintextWarning" />
          </p>
          <Button onClick={setPassphrase}>{t('vaultSetting.setPassphrase')}</Button>
        </>
      )}
      {state === 'encrypted' && (
        <>
          <p className="note">{t('vaultSetting.lockingNote')}</p>
          <Button onClick={() => setLocking(true)}>{t('vaultSetting.lockWallet')}</Button>
        </>
      )}
      {isKeyHere ? <DeviceSeedBackup /> : <DesktopWalletBackup />}
      {locking && (
        <ConfirmDialog
          scope="vault-lock"
          title={t('vaultSetting.lockTitle')}
          body={t('vaultSetting.lockBody')}
          confirmLabel={t('vaultSetting.lockConfirm')}
          danger={false}
          onConfirm={() => void lockDesktopVault().then(reload, reload)}
          onCancel={() => setLocking(false)}
        />
      )}
    </div>
  );
}
