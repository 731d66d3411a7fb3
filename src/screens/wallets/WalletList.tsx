import { type FormEvent, useState } from 'react';
import { setWalletLabel, useWallets, type WalletRegistryEntry } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import { getWalletAccount } from '../../custody/accounts';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import { addDeviceAccount, canAddAccount } from '../../stores/accountWallets';
import { reloadWhenIdle } from '../../stores/engineBusy';
import { changeWallet, eraseWallet } from '../../stores/eraseWallet';
import { shortAddress } from '../../stores/paymentText';
import { Button } from '../../ui/Button';
import { ConfirmDialog } from '../../ui/ConfirmDialog';
import { Dialog } from '../../ui/Dialog';
import { ErrorText, TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Avatar } from '../../ui/Person';
import { Rows } from '../../ui/Rows';
import { useTask } from '../../ui/useTask';
import { initialOf } from './walletInitial';

/** The wallets of this device. Switching, adding and removing load the page again: every screen starts over. */
export function WalletList() {
  const t = useT();
  const wallets = useWallets();
  const active = wallets.find(({ token }) => token === activeWalletToken());
  const [dialog, setDialog] = useState<'rename' | 'remove'>();
  const adding = useTask();
  const removing = useTask();
  const canAdd = useStored(canAddAccount);
  const busy = adding.busy || removing.busy;
  const reload = () => void reloadWhenIdle();

  return (
    <div className="stack">
      <p className="note">{t('switchWallet.intro')}</p>
      <Rows>
        {wallets.map((wallet) => (
          <WalletRow
            key={wallet.token}
            wallet={wallet}
            active={wallet === active}
            disabled={busy}
            onClick={() => {
              if (wallet === active) {
                setDialog('rename');
                return;
              }
              changeWallet(wallet.token);
              reload();
            }}
          />
        ))}
      </Rows>
      {(adding.error || removing.error) && <ErrorText>{adding.error || removing.error}</ErrorText>}
      {canAdd && (
        <Button kind="primary" busy={adding.busy} disabled={busy} onClick={() => void adding.run(() => addDeviceAccount().then(reload))}>
          {t('switchWallet.addAccount')}
        </Button>
      )}
      <Button
        kind={canAdd ? undefined : 'primary'}
        disabled={busy}
        onClick={() => {
          changeWallet();
          reload();
        }}
      >
        {t('switchWallet.addSeparate')}
      </Button>
      {active && (
        <Button kind="danger" busy={removing.busy} disabled={busy} onClick={() => setDialog('remove')}>
          {t('switchWallet.removeThis')}
        </Button>
      )}
      {active && dialog === 'rename' && <RenameWalletDialog wallet={active} onClose={() => setDialog(undefined)} />}
      {active && dialog === 'remove' && (
        <ConfirmDialog
          scope="remove-wallet"
          title={t('switchWallet.removeTitle', { label: active.label })}
          body={t('switchWallet.removeBody')}
          confirmLabel={t('switchWallet.removeConfirm')}
          danger
          onCancel={() => setDialog(undefined)}
          onConfirm={() => {
            setDialog(undefined);
            void removing.run(() => eraseWallet(active.token).then(reload));
          }}
        />
      )}
    </div>
  );
}

interface WalletRowProps {
  wallet: WalletRegistryEntry;
  active: boolean;
  disabled: boolean;
  onClick: () => void;
}

function WalletRow({ wallet: { token, label, address }, active, disabled, onClick }: WalletRowProps) {
  const t = useT();
  const account = getWalletAccount(token);
  const facts = [active && t('switchWallet.active'), account !== undefined && `· ${t('switchWallet.account', { n: account + 1 })}`];
  const verb = t(active ? 'switchWallet.rename' : 'switchWallet.switch');
  return (
    <div className={active ? 'row' : 'row quiet'} data-diag-private>
      <Avatar>{initialOf(label)}</Avatar>
      <span>
        {label} {facts.filter(Boolean).join(' ')}
        {address && <small className="code">{shortAddress(address)}</small>}
      </span>
      <LinkButton aria-label={`${verb}: ${label}`} disabled={disabled} onClick={onClick}>
        {verb}
      </LinkButton>
    </div>
  );
}

export function RenameWalletDialog({ wallet, onClose }: { wallet: WalletRegistryEntry; onClose: () => void }) {
  const t = useT();
  const [label, setLabel] = useState(wallet.label);
  function save(event: FormEvent): void {
    event.preventDefault();
    setWalletLabel(wallet.token, label);
    onClose();
  }
  return (
    <Dialog scope="rename-wallet" title={t('renameWallet.title')} onClose={onClose}>
      <form className="stack" onSubmit={save}>
        {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever comes here wants to type it */}
        <TextField label={t('renameWallet.title')} autoFocus value={label} onChange={setLabel} />
        <Button type="submit" kind="primary" disabled={!label.trim()}>
          {t('renameWallet.save')}
        </Button>
        <Button onClick={onClose}>{t('renameWallet.cancel')}</Button>
      </form>
    </Dialog>
  );
}
