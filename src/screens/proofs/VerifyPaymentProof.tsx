// Checks a payment proof that somebody sent.
import Check from 'lucide-react/icons/check';
import { type FormEvent, useState } from 'react';
import { walletdApi } from '../../connection/endpoints';
import type { ProofVerdict } from '../../connection/serviceRecords';
import '../../i18n/en/app-settings';
import '../../i18n/en/payproof';
import { useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { sanitizeText } from '../../stores/paymentText';
import { Announced } from '../../ui/Announced';
import { Button } from '../../ui/Button';
import { TextArea } from '../../ui/Field';
import { Notice } from '../../ui/Notice';
import { useTask } from '../../ui/useTask';

/**
 * Parses the pasted text here and sends it to the wallet service only if it is a JSON object. The
 * outcome lands in one of three places: mistake for text that is no object, error for a call that
 * failed, and verdict for the service's answer.
 */
export function VerifyPaymentProof() {
  const t = useT();
  const [text, setText] = useState('');
  const [verdict, setVerdict] = useState<ProofVerdict>();
  const [mistake, setMistake] = useState('');
  const { busy, error, run, refuse } = useTask();

  /** What was found out about another text no longer holds. */
  function edit(next: string): void {
    setText(next);
    setVerdict(undefined);
    setMistake('');
    // The error belongs to useTask, so it is emptied through refuse and not through a setter of
    // this component.
    refuse('');
  }
  function verify(event: FormEvent): void {
    event.preventDefault();
    // A second check of the same text must not show the old verdict while it runs or after it
    // fails. The mistake needs no reset here, since only an edit can change how the text parses.
    setVerdict(undefined);
    const proof = readObject(text);
    if (proof) void run(async () => setVerdict(await walletdApi.verifyProof(proof)));
    else setMistake(t('paymentProof.errNotJson'));
  }

  return (
    <form className="stack" onSubmit={verify}>
      <p className="note">{t('paymentProof.verifyIntro')}</p>
      <TextArea
        label={t('paymentProof.verifyTitle')}
        placeholder={t('paymentProof.pastePlaceholder')}
        code
        rows={7}
        data-diag-private
        readOnly={busy}
        error={mistake}
        value={text}
        onChange={edit}
      />
      <Announced>
        {verdict && <Verdict of={verdict} />}
        {error && <Unchecked why={error} />}
      </Announced>
      <div className="split stack">
        <p className="note">{t('paymentProof.verifyNote')}</p>
        <Button type="submit" kind="primary" busy={busy} disabled={!text.trim()}>
          {t('paymentProof.verify')}
        </Button>
      </div>
    </form>
  );
}

/** Whether an object is a proof, the wallet service decides. */
function readObject(text: string): object | undefined {
  try {
    const read: unknown = JSON.parse(text);
    // typeof null is 'object' and so is that of an array, hence the extra tests. 'null', '[]' and
    // '7' are turned down here, while '{}' goes to the service.
    return typeof read === 'object' && read !== null && !Array.isArray(read) ? read : undefined;
  } catch {
    // JSON.parse throws on ordinary text such as 'Invoice 1042', which is treated like any other
    // value that is no object.
    return undefined;
  }
}

/**
 * Valid with an amount is shown as paid, and not valid with a reason as refused. The two remaining
 * cases, valid without a numeric amount and not valid without a reason, count as undetermined.
 */
function Verdict({ of: { valid, amountVesh, recipient = '', confirmations = 0, memo, reason } }: { of: ProofVerdict }) {
  const t = useT();
  if (valid && typeof amountVesh === 'number') {
    // The address is not passed to t, so its placeholder stays in the sentence and marks where to
    // split. The address can then stand in its own bdi, wherever a translation puts it.
    const [before, after] = t('paymentProof.valid', { amount: coinsText(amountVesh) }).split('{{address}}');
    // The memo was written by somebody else. If nothing is left of it after sanitizing, the quoted
    // part is omitted.
    const note = sanitizeText(memo ?? '');
    return (
      <Notice icon={Check} data-diag-private>
        <p>
          <b>
            {before}
            <bdi className="code">{recipient}</bdi>
            {after}
          </b>
        </p>
        <p>
          {t('paymentProof.confirmations', { count: confirmations })}
          {note && (
            <>
              {' · '}
              <bdi>{t('txDetail.memoQuoted', { memo: note })}</bdi>
            </>
          )}
        </p>
      </Notice>
    );
  }
  if (valid || !reason) return <Unchecked why={t('paymentProof.undeterminedWhy')} />;
  return (
    <Notice tone="bad">
      <p>
        <b>{t('paymentProof.invalid')}</b>
      </p>
      <p>{reason}</p>
    </Notice>
  );
}

/** It says nothing against the proof. */
function Unchecked({ why }: { why: string }) {
  const t = useT();
  return (
    <Notice tone="warn">
      <p>
        <b>{t('paymentProof.undetermined')}</b>
      </p>
      <p>{why}</p>
    </Notice>
  );
}
