import '../i18n/en/pages';
import { useT } from '../i18n/translate';
import { Pair, Pairs } from '../ui/Pairs';
import { navigate } from '../ui/route';
import { RowButton, Rows } from '../ui/Rows';
import { DetailShell, HashLink, useRecord } from './DetailShell';
import { explorerApi } from './explorerApi';
import type { ExplorerBlock } from './explorerRecords';
import { formatNumber, formatTime, MISSING_VALUE, orMissing, shortenId } from './format';

export function BlockView({ id }: { id: string }) {
  const t = useT();
  const { found, error } = useRecord(explorerApi.block, id);
  return (
    <DetailShell title={t('blockView.title')} id={id} error={error}>
      {found && (
        <>
          <Facts block={found} />
          <Transactions ids={found.transactionIds} />
        </>
      )}
    </DetailShell>
  );
}

function Facts({ block }: { block: ExplorerBlock }) {
  const t = useT();
  const { blueScore, daaScore, transactionIds, isChainBlock, timestamp, difficulty, selectedParentHash, nonce } = block;
  return (
    <section aria-label={t('blockView.title')}>
      <Pairs>
        <Pair label={t('blockView.blueScore')} look="lead">
          <span>
            <bdi className="num">{formatNumber(blueScore)}</bdi>
          </span>
        </Pair>
        <Pair label={t('blockView.daaScore')}>
          <bdi className="num">{formatNumber(daaScore)}</bdi>
        </Pair>
        <Pair label={t('blockView.transactions')}>
          <bdi className="num">{transactionIds.length}</bdi>
        </Pair>
        <Pair label={t('blockView.chainBlock')}>{t(isChainBlock ? 'blockView.yes' : 'blockView.no')}</Pair>
        <Pair label={t('blockView.timestamp')}>
          <bdi className="num">{formatTime(timestamp)}</bdi>
        </Pair>
        <Pair label={t('blockView.difficulty')}>
          <span className="code">{orMissing(difficulty, (value) => value.toPrecision(8))}</span>
        </Pair>
        <Pair label={t('blockView.selectedParent')}>
          {selectedParentHash ? <HashLink to="block" hash={selectedParentHash} /> : MISSING_VALUE}
        </Pair>
        <Pair label={t('blockView.nonce')}>
          <span className="code">{nonce ?? MISSING_VALUE}</span>
        </Pair>
      </Pairs>
    </section>
  );
}

function Transactions({ ids }: { ids: readonly string[] }) {
  const t = useT();
  return (
    <section className="doing stack stack-close">
      <h2 className="label">{t('blockView.transactionsHeading')}</h2>
      <Rows>
        {ids.map((txid, place) => (
          <RowButton
            key={txid}
            title={t(place === 0 ? 'blockView.coinbase' : 'blockView.shieldedTransaction')}
            detail={shortenId(txid)}
            code
            leads
            data-diag="explorer-tx"
            onClick={() => navigate(`/explore/tx/${encodeURIComponent(txid)}`)}
          />
        ))}
      </Rows>
    </section>
  );
}
