import { useState } from 'react';
import { previousWalletToken } from '../connection/walletRegistry';
import '../i18n/en/app-wallet';
import { friendlyError } from '../i18n/serverErrors';
import { useT } from '../i18n/translate';
import { reloadWhenIdle } from '../stores/engineBusy';
import { dropUnusedWallet } from '../stores/eraseWallet';
import { clearPendingWatch, type PendingWatch } from '../stores/links';
import { addWatchOnlyWallet } from '../stores/watchOnly';
import { Button } from '../ui/Button';
import { Gate } from '../ui/Gate';
import { Notice } from '../ui/Notice';

/** A link brought somebody's viewing key. Nothing happens with it before the user has agreed. */
export function ConfirmWatch({ pending, onDone }: { pending: PendingWatch; onDone: () => void }) {
  const t = useT();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function accept(): Promise<void> {
    setBusy(true);
    setError('');
    try {
      await addWatchOnlyWallet(pending.key, pending.birthday);
      dropUnusedWallet(previousWalletToken());
      clearPendingWatch();
      await reloadWhenIdle(); // the new wallet starts like any other
    } catch (failure) {
      setError(friendlyError(failure));
      setBusy(false);
    }
  }
  function decline(): void {
    clearPendingWatch();
    onDone();
  }

  return (
    <Gate>
      <div className="stack">
        <h1 className="title">{t('confirmWatch.title')}</h1>
        <p className="quiet">{t('confirmWatch.body')}</p>
        <p className="code">{`${pending.key.slice(0, 16)}…${pending.key.slice(-16)}`}</p>
        <Notice tone="warn">{t('confirmWatch.warn')}</Notice>
        {error && (
          <Notice tone="bad" role="alert">
            {error}
          </Notice>
        )}
        <Button kind="primary" busy={busy} onClick={() => void accept()}>
          {t(busy ? 'confirmWatch.adding' : 'confirmWatch.accept')}
        </Button>
        <Button disabled={busy} onClick={decline}>
          {t('confirmWatch.decline')}
        </Button>
      </div>
    </Gate>
  );
}
