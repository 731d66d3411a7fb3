import Check from 'lucide-react/icons/check';
import { memo, Suspense, useMemo, useState } from 'react';
import '../../i18n/en/app-send';
import '../../i18n/en/status';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { useContacts } from '../../stores/contacts';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import type { LocalTx } from '../../stores/sentLog';
import { useTxLabels } from '../../stores/txLabels';
import { Announced } from '../../ui/Announced';
import { Bone } from '../../ui/Bone';
import { Button } from '../../ui/Button';
import { Chips } from '../../ui/Chips';
import { Filters, SearchField } from '../../ui/Filters';
import { later } from '../../ui/later';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { Opening } from '../../ui/Opening';
import { useTask } from '../../ui/useTask';
import { HISTORY_LIMIT } from '../../wallet/historyRows';
import { ArrivingNotice, useArriving } from './ArrivingNotice';
import { ExportHistory } from './ExportHistory';
import './HistoryList.css';
import {
  findEntries,
  heldPayments,
  type HistoryEntry,
  historyEntries,
  type HistoryFilter,
  isCut,
  type OwnWords,
  rowCount,
  sentPayment,
  type Wanted,
} from './historyModel';
import { HistoryRows } from './HistoryRows';
import { RescanButton, RescanKey } from './RescanButton';
import { useHistoryPages } from './useHistoryPages';

const TxDetail = later(async () => (await import('./TxDetail')).TxDetail);

interface HistoryListProps {
  /** Sent from this device, the newest first. */
  txs: readonly LocalTx[];
  /** Whole coins on their way in. */
  arrivingVesh?: number;
  balanceVesh?: number;
  /** Whole coins on their way out. */
  leavingVesh?: number;
  /** The first transaction of the last payment. */
  justSent?: string | undefined;
  onSendAnother?: ((to?: string) => void) | undefined;
  synced: boolean;
}

/** Fewer need no search. */
const ROWS_WITHOUT_FILTERS = 3;

/**
 * What came in and went out. It goes on asking the service while another tab hides it. The page around it is drawn again
 * every second, with each status; a long list need not be.
 */
export const HistoryList = memo(function HistoryList(props: HistoryListProps) {
  const { txs, balanceVesh = 0, arrivingVesh = 0, leavingVesh = 0, justSent, onSendAnother, synced } = props;
  const t = useT();
  const [showsAll, setShowsAll] = useState(false);
  const [wanted, setWanted] = useState<Wanted>({ filter: 'all', search: '' });
  const [selected, setSelected] = useState<HistoryEntry>();
  const watched = { synced, showsAll, balanceVesh, arrivingVesh, leavingVesh };
  const { page, newest, isWhole, failed, askOlder, loadOlder, recovering, startRecovery } = useHistoryPages(watched);
  const older = useTask();
  const arriving = useArriving(arrivingVesh, page ? rowCount(page) : 0);
  const words = useOwnWords();
  // Until the service has told what came in, all that went out would look like the whole.
  const isHalf = !page && !failed;
  const entries = useMemo(() => historyEntries(page, isHalf ? txs.filter(({ pending }) => pending) : txs), [page, isHalf, txs]);
  const arrivingNotice = arriving > 0 && <ArrivingNotice coins={arriving} />;
  const title = <h2 className="unseen">{t('history.title')}</h2>;

  if (entries.length === 0) {
    return (
      <div className="pane">
        {title}
        <Announced key="announced">
          {arrivingNotice}
          {(isWhole || recovering) && !arrivingNotice && (
            <p className="note history-line">{t(recovering ? 'history.recovering' : 'history.empty')}</p>
          )}
        </Announced>
        {!isWhole && !recovering && (
          <>
            <Filters>
              <span className="search">
                <Bone width="1.25rem" />
              </span>
            </Filters>
            <RowsToCome />
          </>
        )}
        {isWhole && !recovering && (
          <RescanKey idle={t('history.recoverFull')} busy={t('history.starting')} foundNothing onStarted={startRecovery} />
        )}
      </div>
    );
  }

  /** Only loaded rows can be found, so whoever looks for something gets them all. */
  const lookFor = (next: Wanted) => {
    setWanted(next);
    if (next.search || next.filter !== 'all') setShowsAll(true);
  };
  const found = findEntries(entries, wanted, words);
  const sent = sentPayment(justSent, txs, entries);
  const rowsLoaded = page?.rows.length ?? 0;
  const hasMore = page !== undefined && isCut(page);
  // Read from the last answer: the list need not be drawn again for every confirmation, but an open payment counts on.
  const open = selected && (historyEntries(newest, txs).find(({ key }) => key === selected.key) ?? selected);
  return (
    <div className="pane">
      {title}
      {(!page || rowsLoaded > ROWS_WITHOUT_FILTERS) && <HistoryFilters wanted={wanted} onChange={lookFor} />}
      <Announced key="announced">
        {arrivingNotice}
        {sent && <SentNotice {...sent} onSendAnother={onSendAnother && (() => onSendAnother())} />}
        {found.length === 0 && !hasMore && <p className="note history-line">{t('history.nothingMatches')}</p>}
      </Announced>
      <HistoryRows
        entries={showsAll ? found : found.slice(0, HISTORY_LIMIT)}
        words={words}
        justSent={justSent}
        onOpen={setSelected}
      />
      {!page && <RowsToCome />}
      <footer className="stack history-foot">
        {!showsAll && (hasMore || found.length > HISTORY_LIMIT) && (
          <Button onClick={() => setShowsAll(true)}>
            {hasMore ? t('history.showAllRows') : t('history.showAllN', { n: found.length })}
          </Button>
        )}
        {showsAll && hasMore && (
          <>
            <p className="note">{t('history.truncated', { shown: rowsLoaded, total: rowCount(page) })}</p>
            <Button busy={older.busy} onClick={() => older.run(loadOlder)}>
              {t(older.busy ? 'history.loadingOlder' : 'history.loadOlder')}
            </Button>
          </>
        )}
        {page && <HeldNote {...heldPayments(page, txs)} />}
        <RescanButton label={t('history.somethingMissing')} hint={t('history.rescanHint')} />
        <p className="note">{t('history.recoveredNote')}</p>
        {page && rowsLoaded > 0 && <ExportHistory page={page} askOlder={askOlder} txs={txs} words={words} />}
      </footer>
      {open && (
        <Suspense fallback={<Opening />}>
          <TxDetail
            row={open.row}
            txs={txs}
            onClose={() => setSelected(undefined)}
            onSendAgain={
              onSendAnother &&
              ((to) => {
                setSelected(undefined);
                onSendAnother(to);
              })
            }
          />
        </Suspense>
      )}
    </div>
  );
});

interface SentNoticeProps {
  /** Whole coins. */
  coins: number;
  isConfirmed: boolean;
  onSendAnother: (() => void) | undefined;
}

/** It keeps its height when its text changes: the list below stays where it is. */
function SentNotice({ coins, isConfirmed, onSendAnother }: SentNoticeProps) {
  const t = useT();
  const hidden = useHideBalances();
  const another = onSendAnother && <LinkButton onClick={onSendAnother}>{t('history.sendAnother')}</LinkButton>;
  return (
    <Notice icon={Check}>
      <div className="history-sent">
        <p>
          <RichText of="history.sentPrivately" /> {another}
        </p>
        {isConfirmed && (
          <p>
            {t('balanceHero.sentConfirmed', { amount: hidden ? BALANCE_MASK : coinsText(coins) })} {another}
          </p>
        )}
      </div>
    </Notice>
  );
}

function useOwnWords(): OwnWords {
  const contacts = useContacts();
  const labels = useTxLabels();
  return { labels, names: new Map(contacts.map(({ name, address }) => [address.trim().toLowerCase(), name])) };
}

function RowsToCome() {
  return ['11rem', '8rem', '13rem'].map((width) => (
    <div key={width} className="txrow" aria-hidden>
      <span className="who">
        <Bone width={width} />
      </span>
      <span className="sum">
        <Bone width="5rem" />
      </span>
      <span className="facts">
        <Bone width="9rem" small />
      </span>
    </div>
  ));
}

function HistoryFilters({ wanted, onChange }: { wanted: Wanted; onChange: (wanted: Wanted) => void }) {
  const t = useT();
  const options: { value: HistoryFilter; label: string }[] = [
    { value: 'all', label: t('history.filterAll') },
    { value: 'received', label: t('history.filterReceived') },
    { value: 'sent', label: t('history.filterSent') },
    { value: 'coinbase', label: t('history.filterMined') },
  ];
  return (
    <Filters>
      <SearchField
        label={t('history.searchPlaceholder')}
        value={wanted.search}
        onChange={(search) => onChange({ ...wanted, search })}
      />
      <Chips
        label={t('history.title')}
        options={options}
        value={wanted.filter}
        onChange={(filter) => onChange({ ...wanted, filter })}
      />
    </Filters>
  );
}

/** Coins that come back by themselves when their payment never confirms. */
function HeldNote({ count, coins }: { count: number; coins: number }) {
  const t = useT();
  const hidden = useHideBalances();
  const amount = hidden ? BALANCE_MASK : coinsText(coins);
  return count > 0 && <p className="note">{t('history.held', { count, amount })}</p>;
}
