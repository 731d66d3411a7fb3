import '../i18n/en/app-shell';
import '../i18n/en/app-wallet';
import { useT } from '../i18n/translate';
import { ConfirmDialog } from '../ui/ConfirmDialog';

/** A pairing link brings a wallet that is new to this device. */
export function ConfirmPairing({ onAnswer }: { onAnswer: (isWanted: boolean) => void }) {
  const t = useT();
  return (
    <ConfirmDialog
      scope="paired-wallet"
      title={t('confirmPairing.title')}
      body={t('confirmPairing.body')}
      confirmLabel={t('connectionButton.use')}
      danger={false}
      onConfirm={() => onAnswer(true)}
      onCancel={() => onAnswer(false)}
    />
  );
}
