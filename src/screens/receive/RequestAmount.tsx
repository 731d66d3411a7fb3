import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { MEMO_MAX_BYTES, truncateUtf8 } from '../../stores/paymentText';
import { AmountField, understoodAmount } from '../../ui/AmountField';
import { Hint, TextField } from '../../ui/Field';
import { NoQrCode, QrCode } from '../../ui/QrCode';
import type { PaymentRequest } from './paymentLink';

interface RequestAmountProps {
  request: PaymentRequest;
  onChange: (request: PaymentRequest) => void;
  /** "" while no amount is asked for. */
  link: string;
  onCopy: () => void;
}

export function RequestAmount({ request, onChange, link, onCopy }: RequestAmountProps) {
  const t = useT();
  const understood = understoodAmount(request.amount);
  return (
    <>
      <AmountField
        label={t('requestAmount.amountLabel')}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever comes here wants to type it
        autoFocus={!request.amount} // back from the viewing key, it has one
        value={request.amount}
        onChange={(typed) => onChange({ ...request, amount: typed })}
        hint={
          understood && (
            <Hint>
              <bdi className="num">{understood}</bdi>
            </Hint>
          )
        }
      />
      <TextField
        label={t('requestAmount.memoLabel')}
        placeholder={t('requestAmount.memoPlaceholder')}
        value={request.memo}
        onChange={(typed) => onChange({ ...request, memo: truncateUtf8(typed, MEMO_MAX_BYTES) })}
        hint={<Hint>{t('requestAmount.hint')}</Hint>}
      />
      {link ? (
        <QrCode text={link} label={t('requestAmount.qrAlt')} onClick={onCopy} />
      ) : (
        <NoQrCode>{t('requestAmount.enterAmount')}</NoQrCode>
      )}
    </>
  );
}
