/*
 * Takes an address, a message and a signature and asks the signer whether they belong together.
 * The three texts share one state object, and any edit discards the last verdict and error. A
 * mismatch comes back as false and is shown as a verdict, whereas a check that throws ends up as
 * the task's error.
 */
import Check from 'lucide-react/icons/check';
import { type FormEvent, useState } from 'react';
import { verifyMessage } from '../../custody/signer';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { tidyAddress } from '../../stores/paymentText';
import { Announced } from '../../ui/Announced';
import { Button } from '../../ui/Button';
import { ErrorText, TextArea, TextField } from '../../ui/Field';
import { Notice } from '../../ui/Notice';
import { useTask } from '../../ui/useTask';

/** Checks on this device whether the owner of an address signed a message. */
export function VerifySignatureCard() {
  const t = useT();
  const [texts, setTexts] = useState({ address: '', message: '', signature: '' });
  // Undefined means not checked yet. False is a verdict of its own, so the notice is shown by
  // comparing with undefined and not by truthiness.
  const [isValid, setValid] = useState<boolean>();
  const { busy, error, run, refuse } = useTask();
  const { address, message, signature } = texts;

  /** What was found out about other texts no longer holds. */
  function edit(change: Partial<typeof texts>): void {
    // Each field passes only its own text, and the other two are carried over from the current
    // render.
    setTexts({ ...texts, ...change });
    setValid(undefined);
    refuse('');
  }
  function submit(event: FormEvent): void {
    event.preventDefault();
    // Without this, a check that throws would leave the earlier verdict standing beside its error.
    setValid(undefined);
    // The message is passed as typed, because one blank more or less makes the signature fail. It
    // may even be empty: the button asks only for an address and a signature. The fields are
    // read-only while this runs, so the verdict fits the texts on show.
    void run(async () => setValid(await verifyMessage(address, message, signature)));
  }

  return (
    <form className="stack" onSubmit={submit}>
      <p className="note">{t('verify.intro')}</p>
      <TextField
        label={t('verify.signerAddress')}
        placeholder={t('verify.addrPlaceholder')}
        code
        data-diag-private
        readOnly={busy}
        value={address}
        onChange={(typed) => edit({ address: tidyAddress(typed) })}
      />
      <TextArea
        label={t('verify.message')}
        placeholder={t('verify.messagePlaceholder')}
        data-diag-private
        readOnly={busy}
        value={message}
        onChange={(typed) => edit({ message: typed })}
      />
      <TextArea
        label={t('verify.signatureLabel')}
        placeholder={t('verify.signaturePlaceholder')}
        code
        data-diag-private
        readOnly={busy}
        value={signature}
        onChange={(typed) => edit({ signature: typed })}
      />
      {error && <ErrorText>{error}</ErrorText>}
      <Announced>
        {isValid !== undefined && (
          <Notice {...(isValid ? { icon: Check } : { tone: 'bad' })}>
            <b>{isValid ? t('verify.valid') : t('verify.invalid', { reason: t('verify.reasonMismatch') })}</b>
          </Notice>
        )}
      </Announced>
      <Button type="submit" kind="primary" busy={busy} disabled={!address || !signature}>
        {t('verify.verify')}
      </Button>
    </form>
  );
}
