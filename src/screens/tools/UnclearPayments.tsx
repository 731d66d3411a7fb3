import '../../i18n/en/additions-services';
import { useT } from '../../i18n/translate';
import type { PayOrder } from '../../stores/payList';
import { Hint } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import type { PayRun } from '../../wallet/payRun';
import { MayHaveArrived } from '../send/ConfirmPayment';
import { PaymentList } from './PaymentList';

interface UnclearPaymentsProps {
  orders: readonly PayOrder[];
  /** Of this one, only its recipient knows. */
  ask: Exclude<PayRun, { running: true }>['ask'];
  onArrived: (id: string) => void;
}

/** Sent, but the answer was lost or says that it was refused: changed now, somebody could be paid twice. */
export function UnclearPayments({ orders, ask, onArrived }: UnclearPaymentsProps) {
  const t = useT();
  return (
    <section className="stack stack-close">
      {ask ? (
        <>
          <MayHaveArrived payments={ask.payments} />
          <span className="helpers">
            <LinkButton onClick={() => onArrived(ask.id)}>{t('batchSend.arrived')}</LinkButton>
          </span>
        </>
      ) : (
        <Hint tone="warn">{t('batchSend.unclear')}</Hint>
      )}
      <PaymentList payments={orders} />
    </section>
  );
}
