import ShieldCheck from 'lucide-react/icons/shield-check';
import '../i18n/en/pages';
import { useT } from '../i18n/translate';
import { Notice } from '../ui/Notice';
import { Pair, Pairs } from '../ui/Pairs';
import { Status } from '../ui/Status';
import { DetailShell, HashLink, useRecord } from './DetailShell';
import { explorerApi } from './explorerApi';
import type { ExplorerTransaction } from './explorerRecords';
import { formatNumber, formatTime } from './format';

export function TransactionView({ id }: { id: string }) {
  const t = useT();
  const { found, error } = useRecord(explorerApi.transaction, id);
  return (
    <DetailShell title={t('transactionView.title')} id={id} error={error}>
      {found && (
        <>
          <Facts transaction={found} />
          <div className="doing">
            <Notice icon={ShieldCheck} role="note">
              <b>{t('transactionView.privateTitle')}</b>
              <p>{t('transactionView.privateNote')}</p>
            </Notice>
          </div>
        </>
      )}
    </DetailShell>
  );
}

function Facts({ transaction }: { transaction: ExplorerTransaction }) {
  const t = useT();
  const { is_accepted, confirmations, accepting_block_blue_score, mass, accepting_block_hash, block_time } = transaction;
  return (
    <section aria-label={t('transactionView.title')}>
      <Pairs>
        <Pair label={t('transactionView.confirmations')} look="lead">
          <span>
            <bdi className="num">{formatNumber(confirmations)}</bdi>
          </span>
        </Pair>
        <Pair label={t('transactionView.status')}>
          <Status tone={is_accepted ? 'ready' : 'busy'}>{t(is_accepted ? 'transactionView.confirmed' : 'transactionView.pending')}</Status>
        </Pair>
        <Pair label={t('transactionView.blueScore')}>
          <bdi className="num">{formatNumber(accepting_block_blue_score)}</bdi>
        </Pair>
        <Pair label={t('transactionView.mass')}>
          <bdi className="num">{formatNumber(mass)}</bdi>
        </Pair>
        {accepting_block_hash && (
          <>
            <Pair label={t('transactionView.acceptedIn')}>
              <HashLink to="block" hash={accepting_block_hash} />
            </Pair>
            <Pair label={t('transactionView.time')}>
              <bdi className="num">{formatTime(block_time)}</bdi>
            </Pair>
            <Pair label={t('transactionView.visibility')}>{t('transactionView.hidden')}</Pair>
          </>
        )}
      </Pairs>
    </section>
  );
}
