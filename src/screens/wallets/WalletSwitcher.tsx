import { useWallets, type WalletRegistryEntry } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import { getWalletAccount } from '../../custody/accounts';
import '../../i18n/en/app-wallet';
import { useT } from '../../i18n/translate';
import { addDeviceAccount, canAddAccount } from '../../stores/accountWallets';
import { reloadWhenIdle } from '../../stores/engineBusy';
import { changeWallet, wasNeverMade } from '../../stores/eraseWallet';
import { shortAddress } from '../../stores/paymentText';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { ErrorText } from '../../ui/Field';
import { Avatar } from '../../ui/Person';
import { RowButton, Rows } from '../../ui/Rows';
import { useTask } from '../../ui/useTask';
import { initialOf } from './walletInitial';

/** Another wallet means another page: it is loaded again. */
export function WalletSwitcher({ onClose }: { onClose: () => void }) {
  const t = useT();
  const { busy, error, run } = useTask();
  const active = activeWalletToken();
  const known = useWallets();
  const unlisted: WalletRegistryEntry[] = active ? [{ token: active, label: t('walletSwitcher.defaultLabel'), address: '', base: '' }] : [];
  const canAdd = canAddAccount();
  const reload = () => void reloadWhenIdle();

  function choose(token: string): void {
    if (token === active) return;
    changeWallet(token);
    reload();
  }
  function addSeparate(): void {
    if (wasNeverMade(active)) return onClose(); // the page behind waits for just that
    changeWallet();
    reload();
  }

  return (
    <Dialog scope="wallets" title={t('walletSwitcher.title')} keys={<Button onClick={onClose}>{t('walletSwitcher.close')}</Button>} onClose={onClose}>
      <div className="stack">
        <Rows>
          {(known.length > 0 ? known : unlisted).map(({ token, label, address }) => {
            const account = getWalletAccount(token);
            const facts = [
              token === active && t('walletSwitcher.active'),
              account !== undefined && `· ${t('walletSwitcher.account', { n: account + 1 })}`,
            ];
            return (
              <RowButton
                key={token}
                title={label}
                detail={address && shortAddress(address)}
                code
                before={<Avatar>{initialOf(label)}</Avatar>}
                className={token === active ? undefined : 'quiet'}
                aria-current={token === active}
                disabled={busy}
                data-diag-private
                onClick={() => choose(token)}
              >
                {` ${facts.filter(Boolean).join(' ')}`}
              </RowButton>
            );
          })}
        </Rows>
        {canAdd && (
          <Button kind="primary" busy={busy} onClick={() => void run(() => addDeviceAccount().then(reload))}>
            {t('walletSwitcher.addAccount')}
          </Button>
        )}
        <Button kind={canAdd ? undefined : 'primary'} disabled={busy} onClick={addSeparate}>
          {t('walletSwitcher.addSeparate')}
        </Button>
        {error && <ErrorText>{error}</ErrorText>}
        <p className="note">{t(canAdd ? 'walletSwitcher.hintAccounts' : 'walletSwitcher.hintSeparate')}</p>
      </div>
    </Dialog>
  );
}
