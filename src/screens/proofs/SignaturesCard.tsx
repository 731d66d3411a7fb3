/*
 * Puts a pair of tabs above either the signing card or the verifying card. The chosen half is the
 * only state held here; texts and results belong to the cards.
 */
import { useState } from 'react';
import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { Choice } from '../../ui/Choice';
import { SignMessageCard } from './SignMessageCard';
import { VerifySignatureCard } from './VerifySignatureCard';

/** Whoever changes to the other half leaves nothing behind in this one. */
export function SignaturesCard({ status }: { status: WalletStatus }) {
  const t = useT();
  // Changing this unmounts the card that was shown, which is what discards its state. Hiding it by
  // style instead would keep its texts.
  const [half, setHalf] = useState<'sign' | 'verify'>('sign');
  return (
    <div className="stack">
      <p className="note">{t('signatures.intro')}</p>
      <Choice
        label={t('signatures.title')}
        tabs
        options={[
          { value: 'sign', label: t('signatures.signMessage') },
          { value: 'verify', label: t('signatures.verifySignature') },
        ]}
        value={half}
        onChange={setHalf}
      />
      {half === 'sign' ? <SignMessageCard status={status} /> : <VerifySignatureCard />}
    </div>
  );
}
