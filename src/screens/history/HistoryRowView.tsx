import { memo, type ReactNode } from 'react';
import '../../i18n/en/app-send';
import { type MessageKey, useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { BALANCE_MASK } from '../../stores/hideBalances';
import { sanitizeText, shortAddress } from '../../stores/paymentText';
import { Run } from '../../ui/Run';
import { TxRow } from '../../ui/TxRow';
import { formatTxTime, isConsolidationRow, isPlausibleTimestamp, localTxConfLabel } from '../../wallet/historyRows';
import { formatUsd, type PriceRecord } from '../../wallet/price';
import { type HistoryEntry, shownCoins } from './historyModel';

interface HistoryRowProps {
  entry: HistoryEntry;
  /** Of the recipient, when it is a contact. */
  name: string | undefined;
  label: string | undefined;
  price: PriceRecord | undefined;
  hidden: boolean;
  fresh: boolean;
  onOpen: (entry: HistoryEntry) => void;
}

/** One payment in the list. There may be thousands, so each is drawn again only when it changes. */
export const HistoryRowView = memo(function HistoryRowView(props: HistoryRowProps) {
  const { entry, name, label, price, hidden, fresh, onOpen } = props;
  const { row, tx } = entry;
  const t = useT();
  const isOut = row.kind === 'sent';
  const coins = shownCoins(row);
  const usd = hidden ? undefined : formatUsd(coins, price);
  const amount = t(isOut ? 'history.minusVesh' : 'history.plusVesh', { amount: coinsText(coins) });
  const { timestamp, daaScore } = row;
  const time = isPlausibleTimestamp(timestamp) ? formatTxTime(timestamp) : t('history.daa', { daa: daaScore });
  // Strangers write memos: they must not turn the text around them.
  const memoText = sanitizeText(row.memo ?? '');
  const quotedMemo = memoText && <bdi className="memo">{t('history.memoQuoted', { memo: memoText })}</bdi>;
  const payee = isOut && row.recipient;
  const isMerge = isConsolidationRow(row);
  let who: ReactNode = quotedMemo || <bdi className="code">{shortAddress(row.txid)}</bdi>;
  if (payee) who = <Recipient name={name} address={payee} />;
  else if (isMerge) who = t('history.mergedNotes');
  const memoBelow = (payee || isMerge) && quotedMemo;
  return (
    <TxRow
      fresh={fresh}
      out={isOut}
      who={who}
      sum={<bdi className="num">{hidden ? BALANCE_MASK : amount}</bdi>}
      facts={
        <>
          {tx && !tx.confs && <Run />}
          {tx ? localTxConfLabel(tx) : t(badgeOf(entry))} · {time}
        </>
      }
      fiat={usd && <bdi className="num">{usd}</bdi>}
      more={
        (memoBelow || label) && (
          <>
            {memoBelow && <span>{memoBelow}</span>}
            {label && (
              <span>
                <bdi>{label}</bdi>
              </span>
            )}
          </>
        )
      }
      onClick={() => onOpen(entry)}
    />
  );
});

function badgeOf({ row }: HistoryEntry): MessageKey {
  if (isConsolidationRow(row)) return 'history.badgeConsolidated';
  return BADGES[row.kind];
}
const BADGES = {
  coinbase: 'history.badgeMined',
  received: 'history.badgeReceived',
  sent: 'history.badgeSent',
} as const;

function Recipient({ name, address }: { name: string | undefined; address: string }) {
  const t = useT();
  const [before, after] = t('history.toAddr', { addr: '\n' }).split('\n');
  return (
    <>
      {before}
      {name ? <bdi>{name}</bdi> : <bdi className="code">{shortAddress(address)}</bdi>}
      {after}
    </>
  );
}
