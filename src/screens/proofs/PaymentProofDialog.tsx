// Lets the payer show others that one payment was made.
import { useState } from 'react';
import { walletdApi } from '../../connection/endpoints';
import type { HistoryRow, PaymentProof } from '../../connection/serviceRecords';
import '../../i18n/en/payproof';
import { exportOutcomeMessage } from '../../i18n/exportOutcome';
import { useT } from '../../i18n/translate';
import { coinsText, toCoins } from '../../ledger/amounts';
import { exportTextFile } from '../../platform/fileExport';
import { Address } from '../../ui/Address';
import { Button } from '../../ui/Button';
import { ErrorText, Hint } from '../../ui/Field';
import { Pair, Pairs } from '../../ui/Pairs';
import { Sheet } from '../../ui/Sheet';
import { Switch } from '../../ui/Switch';
import { useTask } from '../../ui/useTask';
import { useCopied } from '../../ui/useCopied';

interface PaymentProofDialogProps {
  /** A sent payment with a recipient. */
  row: HistoryRow;
  onClose: () => void;
}

/**
 * Starts with a single button that fetches the proofs of the row's transaction and keeps the one
 * that fits the row. Once a proof is there, the foot offers saving and copying instead, and the
 * body shows the proof's details and its text.
 */
export function PaymentProofDialog({ row, onClose }: PaymentProofDialogProps) {
  const t = useT();
  const [proof, setProof] = useState<PaymentProof>();
  const [withMemo, setWithMemo] = useState(false);
  const [saved, setSaved] = useState('');
  const { copied, copy } = useCopied();
  const { busy, error, run } = useTask();
  // Derived at each render, so the field, the clipboard and the file get the same text. Turning
  // the memo switch changes it, and the copy button then stops saying that it was copied.
  const text = proof ? proofText(proof, withMemo) : '';

  async function create(): Promise<void> {
    const { proofs } = await walletdApi.proof(row.txid);
    const found = proofOfRow(proofs, row);
    // proofOfRow falls back to the first proof of the list, so this happens only when the list is
    // empty.
    if (!found) throw new Error(t('paymentProof.errNone'));
    setProof(found);
  }
  async function save(): Promise<void> {
    // Cleared first, so that a failed export does not leave the success message of an earlier one
    // standing.
    setSaved('');
    // Only hex digits reach the file name, eight at most: '12:34-56789a' becomes '123456789a' and
    // then '12345678'.
    const name = `vesh-payment-proof-${row.txid.replaceAll(/[^0-9a-f]/gi, '').slice(0, 8)}.json`;
    setSaved(exportOutcomeMessage(await exportTextFile(name, 'application/json', text), name));
  }

  return (
    <Sheet
      scope="payment-proof"
      title={t('paymentProof.title')}
      closeLabel={t('paymentProof.close')}
      onClose={onClose}
      foot={
        <>
          {error && <ErrorText>{error}</ErrorText>}
          {saved && <Hint tone="ok">{saved}</Hint>}
          {proof ? (
            <div className="sheet-keys">
              <Button busy={busy} onClick={() => void run(save)}>
                {t('paymentProof.saveFile')}
              </Button>
              <Button kind="primary" aria-live="polite" onClick={() => void copy(text)}>
                {t(copied === text ? 'paymentProof.copied' : 'paymentProof.copy')}
              </Button>
            </div>
          ) : (
            <Button kind="primary" busy={busy} onClick={() => void run(create)}>
              {t('paymentProof.create')}
            </Button>
          )}
        </>
      }
    >
      <p className="note">{t('paymentProof.intro')}</p>
      {proof && (
        <>
          <PaymentProofRows p={proof} />
          {proof.memo && <Switch label={t('paymentProof.includeMemo')} checked={withMemo} onChange={setWithMemo} />}
          {/* By itself it would be pressed down to one line. */}
          <div>
            <textarea
              className="input input-code"
              aria-label={t('paymentProof.title')}
              rows={8}
              readOnly
              data-diag-private
              value={text}
              onFocus={(event) => event.target.select()}
            />
          </div>
          <p className="note">{t('paymentProof.disclosureNote')}</p>
        </>
      )}
    </Sheet>
  );
}

/**
 * Reads the amount and the payee through the two helpers below, because a proof can carry either
 * of them in one of two fields.
 */
export function PaymentProofRows({ p }: { p: PaymentProof }) {
  const t = useT();
  return (
    <Pairs>
      <Pair label={t('paymentProof.paid')}>
        <bdi className="num">{coinsText(paidCoins(p))} VESH</bdi>
      </Pair>
      <Pair label={t('paymentProof.to')} look="block">
        <Address>{payeeOf(p)}</Address>
      </Pair>
      <Pair label={t('paymentProof.tx')} look="block">
        <p className="hex">{p.txid}</p>
      </Pair>
    </Pairs>
  );
}

/**
 * A proof may lack amountVesh and bring only value, as text or as a number: '250000000' becomes
 * 2.5. Because of ?? an amount of 0 is kept and does not fall through to value.
 */
const paidCoins = ({ amountVesh, value }: PaymentProof) => amountVesh ?? toCoins(Number(value));
/**
 * Without either field the result is an empty string, not undefined.
 */
const payeeOf = ({ recipientAddress, recipient = '' }: PaymentProof) => recipientAddress ?? recipient;

/** One transaction may pay several people: each has a row in the history and a proof of their own. */
function proofOfRow(proofs: readonly PaymentProof[], { recipient, amountVesh }: HistoryRow): PaymentProof | undefined {
  // The payee is compared as an exact string, so another spelling of the same address does not
  // match.
  const ofPayee = proofs.filter((proof) => payeeOf(proof) === recipient);
  // Payee and amount together come first, then the payee alone, then whatever proof is first. For
  // a row of 2.5 to a shop that has proofs over 1 and '250000000', the second is taken. Two equal
  // payments to one payee both get the first match.
  return ofPayee.find((proof) => paidCoins(proof) === amountVesh) ?? ofPayee[0] ?? proofs[0];
}

/** As it is copied and saved. */
function proofText({ memo, ...proof }: PaymentProof, withMemo: boolean): string {
  // The memo is split off in the parameter list, so it is left out unless asked for. If it is
  // undefined, JSON.stringify drops the key even then. The indent of 1 puts each field on its own
  // line.
  return JSON.stringify(withMemo ? { ...proof, memo } : proof, undefined, 1);
}
