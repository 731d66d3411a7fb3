import { useEffect, useState } from 'react';
import { statusNetwork } from '../../connection/answerChecks';
import { cachedStatus } from '../../connection/statusCache';
import '../../i18n/en/app-settings';
import { type MessageKey, useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { useContact } from '../../stores/contacts';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import { sanitizeText, shortAddress } from '../../stores/paymentText';
import type { LocalTx } from '../../stores/sentLog';
import { setTxLabel, TX_LABEL_MAX, useTxLabel } from '../../stores/txLabels';
import { Address } from '../../ui/Address';
import { Button } from '../../ui/Button';
import { Hint, TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Pair, Pairs } from '../../ui/Pairs';
import { screenExists } from '../../ui/route';
import { Sheet } from '../../ui/Sheet';
import { Status } from '../../ui/Status';
import { formatTxTime, isConsolidationRow, isPlausibleTimestamp } from '../../wallet/historyRows';
import { addressMadeHere } from '../../wallet/ownAddress';
import { formatUsd, usePrice } from '../../wallet/price';
import { CopyButton } from '../../ui/CopyButton';
import { feeCoins, hasPaid, type ShownRow } from './historyModel';
import { PaymentProofDialog } from '../proofs/PaymentProofDialog';
import { SaveContactDialog } from '../contacts/SaveContactDialog';
import './TxDetail.css';

interface TxDetailProps {
  row: ShownRow;
  /** Sent from this device. */
  txs: readonly LocalTx[];
  onClose: () => void;
  /** Opens the send form with this recipient. */
  onSendAgain?: ((to: string) => void) | undefined;
}

/** All that is known of one payment, and a private label for it. */
export function TxDetail({ row, txs, onClose, onSendAgain }: TxDetailProps) {
  const t = useT();
  const hidden = useHideBalances();
  const price = usePrice();
  const { kind, recipient, memo = '', amountVesh, timestamp, txid } = row;
  const isOut = kind === 'sent';
  const payee = isOut && recipient;
  const contact = useContact(recipient ?? '');
  /** By more than the word of a service, which could name itself to be paid next. */
  const isPayeeKnown = !row.fromService || contact !== undefined || hasPaid(row, txs);
  /** The service has yet to list it, and so to show that nobody can prove it. */
  const isUntold = row.untold || (row.local && cachedStatus()?.private_sends);
  const [savesContact, setSavesContact] = useState(false);
  const [proves, setProves] = useState(false);
  const usd = hidden ? undefined : formatUsd(amountVesh, price);
  const fee = feeCoins(row);
  const memoText = sanitizeText(memo);
  return (
    <Sheet
      scope="transaction"
      title={t(titleOf(row))}
      closeLabel={t('txDetail.close')}
      onClose={onClose}
      foot={
        payee && isPayeeKnown && onSendAgain && <Button onClick={() => onSendAgain(payee)}>{t('txDetail.sendAgain')}</Button>
      }
    >
      <div>
        <p className="tx-amount">
          <bdi className="num">{hidden ? BALANCE_MASK : `${isOut ? '−' : '+'} ${coinsText(amountVesh)}`} VESH</bdi>
        </p>
        {usd && (
          <p className="note">
            <bdi className="num">≈ {usd}</bdi>
          </p>
        )}
      </div>
      {memoText && (
        <p>
          <bdi>{t('txDetail.memoQuoted', { memo: memoText })}</bdi>
        </p>
      )}
      <Pairs>
        <Pair label={t('txDetail.status')}>
          <Confirmations row={row} />
        </Pair>
        <Pair label={t('txDetail.when')}>
          {isPlausibleTimestamp(timestamp) ? formatTxTime(timestamp) : t('txDetail.daa', { daa: row.daaScore })}
        </Pair>
        {fee > 0 && (
          <Pair label={t('txDetail.networkFee')}>
            <bdi className="num">{hidden ? BALANCE_MASK : t('txDetail.veshAmount', { amount: coinsText(fee) })}</bdi>
          </Pair>
        )}
        {payee && (
          <Pair label={t('txDetail.to')} look="block">
            {contact ? <b>{contact.name}</b> : <Address>{payee}</Address>}
            <div className="helpers">
              <CopyButton text={payee} labels={[t('txDetail.copyAddress'), t('txDetail.copied')]} />
              {isPayeeKnown && !contact && (
                <LinkButton onClick={() => setSavesContact(true)}>{t('txDetail.saveAsContact')}</LinkButton>
              )}
            </div>
          </Pair>
        )}
        {!isOut && <ReceivedAt />}
        <Pair label={t('txDetail.transaction')} look="block">
          <bdi className="code">{shortAddress(txid)}</bdi>
          <div className="helpers">
            <CopyButton text={txid} labels={[t('txDetail.copyTxid'), t('txDetail.copied')]} />
            {payee && !isUntold && <LinkButton onClick={() => setProves(true)}>{t('txDetail.provePayment')}</LinkButton>}
            {screenExists('/explore') && (
              <a className="link" href={`#/explore/tx/${encodeURIComponent(txid)}`}>
                {t('txDetail.viewOnExplorer')}
              </a>
            )}
          </div>
          {screenExists('/explore') && <p className="note">{t('txDetail.explorerNote')}</p>}
        </Pair>
      </Pairs>
      <PrivateLabel key={txid} txid={txid} />
      {savesContact && payee && <SaveContactDialog address={payee} onClose={() => setSavesContact(false)} />}
      {proves && <PaymentProofDialog row={row} onClose={() => setProves(false)} />}
    </Sheet>
  );
}

/** Whoever copies it gives it to payers: a service that names another one would be paid. */
function ReceivedAt() {
  const t = useT();
  const [address, setAddress] = useState<string>();
  useEffect(() => void addressMadeHere(statusNetwork(cachedStatus())).then(setAddress), []);
  return (
    address && (
      <Pair label={t('txDetail.receivedAt')} look="block">
        <Address>{address}</Address>
        <div className="helpers">
          <CopyButton text={address} labels={[t('txDetail.copyAddress'), t('txDetail.copied')]} />
        </div>
      </Pair>
    )
  );
}

function titleOf(row: ShownRow): MessageKey {
  if (isConsolidationRow(row)) return 'txDetail.kindConsolidation';
  return TITLES[row.kind];
}
const TITLES = {
  coinbase: 'txDetail.kindMined',
  received: 'txDetail.kindReceived',
  sent: 'txDetail.kindSent',
} as const;

/** A service that names none lists only what is in the chain. */
function Confirmations({ row: { confs, local } }: { row: ShownRow }) {
  const t = useT();
  const isWaiting = confs === undefined ? local : confs < 1;
  if (isWaiting) return <Status tone="busy">{t('txDetail.awaitingConfirmation')}</Status>;
  const text = confs ? t('txDetail.confirmations', { count: confs }) : t('txDetail.confirmedOnChain');
  return <Status tone="ready">{text}</Status>;
}

function PrivateLabel({ txid }: { txid: string }) {
  const t = useT();
  const kept = useTxLabel(txid); // another tab may change it
  /** Until it is saved. */
  const [typed, setTyped] = useState<string>();
  const text = typed ?? kept;
  const [result, setResult] = useState<{ saved?: true; error?: string }>({});

  function save(): void {
    try {
      setTxLabel(txid, text);
      setTyped(undefined);
      setResult({ saved: true });
    } catch (failure) {
      setResult({ error: failure instanceof Error ? failure.message : String(failure) });
    }
  }
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        save();
      }}
    >
      <TextField
        label={t('txDetail.privateLabel')}
        placeholder={t('txDetail.labelPlaceholder')}
        maxLength={TX_LABEL_MAX}
        helpers={<LinkButton type="submit">{t('txDetail.save')}</LinkButton>}
        hint={result.saved && <Hint tone="ok">{t('txDetail.labelSaved')}</Hint>}
        error={result.error}
        value={text}
        onChange={(next) => {
          setTyped(next);
          setResult({});
        }}
      />
    </form>
  );
}
