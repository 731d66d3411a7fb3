import { activeWalletToken } from '../../connection/walletTokens';
import '../../i18n/en/additions-services';
import '../../i18n/en/tools';
import { useT } from '../../i18n/translate';
import { parseBatchLines } from '../../stores/batchLines';
import { usePayList } from '../../stores/payList';
import { Notice } from '../../ui/Notice';
import { useIsPaying } from '../../wallet/payRun';

/** Of a list that stopped before its end: whoever sees only the balance would think that everybody was paid. */
export function UnpaidList() {
  const t = useT();
  const token = activeWalletToken() ?? '';
  const { text, orders, isBegun } = usePayList(token);
  const isPaying = useIsPaying(token);
  const count = orders.length + parseBatchLines(text).length;
  if (!isBegun || isPaying || count === 0) return null;
  return (
    <Notice tone="warn" role="status">
      {t('batchSend.stillToPay', { n: count })}{' '}
      <a className="link" href="#/?tab=batch">
        {t('walletTools.tabBatch')}
      </a>
    </Notice>
  );
}
