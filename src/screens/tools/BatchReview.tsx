// What is about to be paid to many people, to be read before it is confirmed.
import ShieldCheck from 'lucide-react/icons/shield-check';
import '../../i18n/en/additions-services';
import '../../i18n/en/app-send';
import '../../i18n/en/start';
import '../../i18n/en/tools';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { sompiText, toCoins } from '../../ledger/amounts';
import { Button } from '../../ui/Button';
import { Hint } from '../../ui/Field';
import { Icon } from '../../ui/Icon';
import { Pair, Pairs } from '../../ui/Pairs';
import { Sheet } from '../../ui/Sheet';
import { useIsNew } from '../../ui/useIsNew';
import type { ListReview } from '../../wallet/payRun';
import { formatUsd, usePrice } from '../../wallet/price';
import type { BatchView } from './batchModel';
import { PaymentList } from './PaymentList';

const FIRST = 3;
const LAST = 2;

interface BatchReviewProps {
  review: ListReview;
  view: BatchView;
  noteCount: number | undefined;
  onBack: () => void;
  onConfirm: () => void;
}

export function BatchReview({ review, view, noteCount = 0, onBack, onConfirm }: BatchReviewProps) {
  const t = useT();
  const isNew = useIsNew();
  const { total, fee } = view;
  const feeText = fee.from === fee.upTo ? 'send.feeExact' : 'send.feeRange';
  const payments = [...review.list.orders, ...review.lines];
  const usd = formatUsd(toCoins(total), usePrice());
  const between = payments.length - FIRST - LAST;
  const foot = (
    <>
      <p className="hint">
        <Icon of={ShieldCheck} />
        <span>
          <RichText of="send.signedOnDevice" />
        </span>
      </p>
      <div className="sheet-keys">
        <Button onClick={onBack}>{t('send.back')}</Button>
        <Button kind="live" disabled={isNew} onClick={onConfirm}>
          {t('send.confirmSend')}
        </Button>
      </div>
    </>
  );
  return (
    <Sheet title={t('send.confirmTitle')} closeLabel={t('app.close')} onClose={onBack} foot={foot}>
      <Pairs>
        <Pair label={t('batchSend.recipients', { n: payments.length })} look="lead">
          <span>
            <bdi className="num">{t('send.veshAmount', { amount: sompiText(total) })}</bdi>
          </span>
          {usd && (
            <span className="quiet">
              <bdi>≈ {usd}</bdi>
            </span>
          )}
        </Pair>
        <Pair label={t('send.networkFee')}>
          <bdi className="num">{t(feeText, { fee: sompiText(fee.upTo), min: sompiText(fee.from), max: sompiText(fee.upTo) })}</bdi>
        </Pair>
        <Pair label={t('send.total')}>
          <bdi className="num">{t('send.totalUpTo', { total: sompiText(total + fee.upTo) })}</bdi>
        </Pair>
      </Pairs>
      {noteCount > 0 && noteCount < payments.length && (
        <Hint tone="warn">{t('batchSend.fewNotes', { notes: noteCount, total: payments.length })}</Hint>
      )}
      {between > 0 ? (
        <>
          <PaymentList payments={payments.slice(0, FIRST)} />
          <p className="note">{t('batchSend.between', { n: between })}</p>
          <PaymentList payments={payments.slice(-LAST)} />
        </>
      ) : (
        <PaymentList payments={payments} />
      )}
    </Sheet>
  );
}
