/*
 * Signs a typed message with the wallet's key and shows the address and the signature to copy.
 * Submitting runs sign as a task: it resolves the seed for the wallet's address, passes it to the
 * signer with the network taken from the status, and keeps the result. The task supplies the busy
 * state and the error text, with keyFailure given to it for failures.
 */
import { type FormEvent, useState } from 'react';
import { statusNetwork } from '../../connection/answerChecks';
import type { WalletStatus } from '../../connection/serviceRecords';
import { resolveDeviceSeed } from '../../custody/deviceSeeds';
import { signMessage } from '../../custody/signer';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { copyText } from '../../platform/clipboard';
import { Address } from '../../ui/Address';
import { Button } from '../../ui/Button';
import { ErrorText, Hint, TextArea } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Pair, Pairs } from '../../ui/Pairs';
import { useTask } from '../../ui/useTask';
import { keyFailure } from '../backup/keyFailure';

/** Proves that this wallet's address is the user's. */
export function SignMessageCard({ status }: { status: WalletStatus }) {
  const t = useT();
  const [message, setMessage] = useState('');
  const [signed, setSigned] = useState<{ address: string; signatureHex: string }>();
  const { busy, error, run } = useTask(keyFailure);

  /** A signature must not stand beside another message. */
  function edit(text: string): void {
    setMessage(text);
    setSigned(undefined);
  }
  async function sign(): Promise<void> {
    // Dropped before the first await, so that a failed second attempt does not show its error next
    // to the earlier signature.
    setSigned(undefined);
    // The seed lives in this local variable only and never enters the component's state. An
    // address of null is turned into undefined for the call.
    const seed = await resolveDeviceSeed(status.address ?? undefined);
    // The message goes in exactly as typed, without trimming: a blank at its end is part of what
    // is signed, and the verifier needs it too.
    setSigned(await signMessage(seed, statusNetwork(status), message));
  }
  function submit(event: FormEvent): void {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void run(sign);
  }

  return (
    <form className="stack" onSubmit={submit}>
      <p className="note">{t('sign.intro')}</p>
      <Hint tone="warn">{t('sign.fvkWarning')}</Hint>
      <TextArea
        label={t('sign.message')}
        placeholder={t('sign.messagePlaceholder')}
        data-diag-private
        value={message}
        onChange={edit}
      />
      {error && <ErrorText>{error}</ErrorText>}
      {signed && (
        <Pairs>
          <Pair label={t('sign.address')} look="block">
            <Address>{signed.address}</Address>
          </Pair>
          <Pair label={t('sign.signatureLabel')} look="block">
            <p className="hex" data-diag-private>
              {signed.signatureHex}
            </p>
            <LinkButton onClick={() => void copyText(signed.signatureHex)}>{t('sign.copySignature')}</LinkButton>
          </Pair>
        </Pairs>
      )}
      <Button type="submit" kind="primary" busy={busy} disabled={!message}>
        {t('sign.sign')}
      </Button>
    </form>
  );
}
