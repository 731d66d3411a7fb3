import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-send';
import '../../i18n/en/app-shell';
import { useT } from '../../i18n/translate';
import { Sheet } from '../../ui/Sheet';
import { ConfirmKeys, PartsNote, PaymentFacts } from './ConfirmPayment';
import { feeRange } from './sendModel';
import type { Review, Running } from './useSending';

interface RunningPaymentProps {
  review: Review;
  running: Running;
  status: WalletStatus | undefined;
}

/** Takes the place of the sheet in which the payment was confirmed, and looks the same. */
export function RunningPayment({ review: { order, payer }, running, status }: RunningPaymentProps) {
  const t = useT();
  const nothing = () => {};
  const state = { running, status, inParts: false };
  const keys = { ...state, walletToken: payer.token, onBack: nothing, onConsolidate: nothing, onSend: nothing };
  return (
    <Sheet title={t('send.confirmTitle')} closeLabel={t('app.close')} onClose={nothing} locked foot={<ConfirmKeys {...keys} />}>
      <div className="stack">
        <PartsNote {...state} />
        <PaymentFacts order={order} fee={feeRange(order.feeSompi, status?.note_count, false)} noteCount={status?.note_count} />
      </div>
    </Sheet>
  );
}
