import type { ReactNode } from 'react';
import { browserWallet } from '../../connection/browserWallet';
import type { WalletStatus } from '../../connection/serviceRecords';
import { cachedStatus } from '../../connection/statusCache';
import '../../i18n/en/app-send';
import '../../i18n/en/start';
import '../../i18n/en/status';
import { formatFigure } from '../../i18n/language';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { settings } from '../../platform/settings';
import { BALANCE_MASK, toggleHideBalances, useHideBalances } from '../../stores/hideBalances';
import { loadLastKnown } from '../../stores/lastKnown';
import { hasRecentLocalTx, type LocalTx } from '../../stores/sentLog';
import { isWatchOnlyWallet } from '../../stores/watchOnly';
import { Dial } from '../../ui/Dial';
import { useAnimatedNumber, useElapsedSeconds, useHeldAmount, useStickyFlag } from '../../ui/displayHooks';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { Reading } from '../../ui/Reading';
import { Scale } from '../../ui/Scale';
import { Status } from '../../ui/Status';
import { useWideLayout } from '../../ui/wideLayout';
import { type Balance, balanceOf, isRebuilding, leavingCoins, NOTHING, scanPlace, statusFacts } from '../../wallet/balance';
import { daemonErrorText } from '../../wallet/daemonError';
import { fmtEtaText, formatStatusDuration } from '../../wallet/durations';
import { looksLikeProgress, presentStatus, scanFraction, type StatusPresentation } from '../../wallet/presentStatus';
import { formatUsd, usePrice } from '../../wallet/price';
import { useSyncEta } from '../../wallet/scanEta';
import { pendingChangeCoins, pendingInCoins } from '../../wallet/statusAmounts';
import type { Stale } from '../../wallet/statusLoop';
import { ScanTrouble } from './ScanTrouble';

const NOTICE_MS = 10_000;

interface BalanceHeroProps {
  status: WalletStatus;
  /** Sent from this device. */
  txs: readonly LocalTx[];
  stale: Stale | undefined;
  onManageNotes?: (() => void) | undefined;
}

export function BalanceHero({ status, txs, stale, onManageNotes }: BalanceHeroProps) {
  const lastKnown = loadLastKnown();
  const warming = useStickyFlag(status.warming === true, 6_000);
  const warmingSeconds = useElapsedSeconds(warming);
  const etaSeconds = useSyncEta(status.scanned_blocks ?? 0, status.chain_len ?? 0, !status.synced);
  const shown = presentStatus(
    statusFacts(status, {
      cached: cachedStatus(),
      isBalanceKnown: lastKnown !== undefined,
      viewOnly: isWatchOnlyWallet(),
      inBrowser: browserWallet()?.isOn() === true,
      etaSeconds,
      warming,
      warmingSeconds,
    }),
  );
  const props = { status, shown, offline: stale === 'offline', lastKnown: lastKnown?.balanceTv };
  return isRebuilding(status, lastKnown) ? (
    <Rebuilding {...props} />
  ) : (
    <Known {...props} txs={txs} stalled={stale !== undefined} etaSeconds={etaSeconds} onManageNotes={onManageNotes} />
  );
}


interface FaceProps {
  status: WalletStatus;
  shown: StatusPresentation;
  offline: boolean;
  lastKnown: number | undefined;
}

/** While the balance is found from the start, or after it was lost. */
function Rebuilding({ status, shown, offline, lastKnown }: FaceProps) {
  const t = useT();
  const hidden = useHideBalances();
  const place = scanPlace(status, cachedStatus());
  const amount = lastKnown === undefined ? '—' : coinsText(lastKnown);
  const found = hidden ? BALANCE_MASK : coinsText(Number(status.balance_tv || 0));
  const eta = shown.eta ? ` · ${shown.eta}` : '';
  const isLong = shown.phase === 'setting-up' || shown.canSpend;
  const explanations = (
    <>
      <p className="note">
        {shown.detail} {t('balanceHero.keepsGoing')}
      </p>
      <MissingHistory status={status} texts={['balanceHero.prunedRebuild', 'balanceHero.prunedRebuildFrom']} />
      <ScanTrouble trouble={status.trouble} />
    </>
  );
  const hasRoom = useWideLayout() || !isLong;
  return (
    <>
      <BalanceDial amount={hidden ? undefined : amount}>
        <span>
          {place.resumes
            ? t('balanceHero.resuming', { block: formatFigure(place.scanned) })
            : t('balanceHero.foundSoFar', { amount: found }) + eta}
        </span>
        {shown.progress && (
          <span>
            {t('balanceHero.blockOf', { scanned: formatFigure(shown.progress.scanned), total: formatFigure(shown.progress.total) })}
          </span>
        )}
      </BalanceDial>
      <Reading
        across
        scale={
          <Scale
            at={scanFraction(place.scanned, place.total, place.from) ?? 0}
            label={t(lastKnown === undefined ? 'balanceHero.ariaScanning' : 'balanceHero.ariaRebuilding')}
          />
        }
      >
        {offline ? (
          <Offline />
        ) : (
          <Status tone="busy">
            {lastKnown !== undefined && t('balanceHero.lastConfirmed')}
            {shown.label}
            {shown.pctFine && ` · ${shown.pctFine}`}
          </Status>
        )}
        {hasRoom && explanations}
      </Reading>
      {!hasRoom && <BelowButtons>{explanations}</BelowButtons>}
    </>
  );
}

interface KnownProps extends FaceProps {
  txs: readonly LocalTx[];
  stalled: boolean;
  etaSeconds: number | undefined;
  onManageNotes: (() => void) | undefined;
}

function Known({ status, shown, offline, txs, stalled, etaSeconds, onManageNotes }: KnownProps) {
  const t = useT();
  const hidden = useHideBalances();
  const price = usePrice();
  const balance = balanceOf(status, txs);
  const notes = status.note_count ?? 0;
  const notesText = t('app.notesManage', { count: notes, n: notes });
  const decimals = coinsText(balance.total).split('.')[1]?.length ?? 0;
  const moving = useAnimatedNumber(balance.total);
  const isSyncing = useStickyFlag(!status.synced, 5_000);
  const usd = hidden ? undefined : formatUsd(balance.total, price);
  const scanned = scanFraction(status.scanned_blocks ?? 0, status.chain_len ?? 0, status.birthday);
  const movements = useMovements({ status, txs, balance, shown });
  const explanations = (
    <>
      {shown.phase === 'almost-ready' && <p className="note">{shown.detail}</p>}
      {isSyncing && !status.synced && !offline && shown.phase !== 'offline' && (
        <p className="note">
          {t('balanceHero.scanning')}
          {etaSeconds !== undefined && ` ${fmtEtaText(etaSeconds)}.`}
        </p>
      )}
      <MissingHistory status={status} texts={['balanceHero.lowerBound', 'balanceHero.lowerBoundFrom']} />
      {status.error && !looksLikeProgress(status.error) && <ServiceError error={status.error} />}
      <ScanTrouble trouble={status.trouble} />
    </>
  );
  const hasRoom = useWideLayout() || movements.length === 0;

  return (
    <>
      <BalanceDial amount={hidden ? undefined : moving.toFixed(decimals)}>
        {usd ? <bdi className="num">≈ {usd}</bdi> : settings.priceFeed && <NoValue />}
        {onManageNotes && notes >= 2 && (
          <LinkButton aria-label={`${t('app.notesAria')}: ${notesText}`} onClick={onManageNotes}>
            {notesText}
          </LinkButton>
        )}
      </BalanceDial>
      <Reading
        across
        scale={
          isSyncing ? (
            <Scale at={status.synced ? 1 : (scanned ?? 0)} label={t('balanceHero.ariaSync')} />
          ) : (
            <Scale at={balance.total > 0 ? Math.min(1, balance.ready / balance.total) : 0} dark={balance.total === 0} />
          )
        }
      >
        {offline ? <Offline /> : <StatusLine shown={shown} stalled={stalled} />}
        {movements.length > 0 && <p className="note news">{movements}</p>}
        {hasRoom && explanations}
      </Reading>
      {!hasRoom && <BelowButtons>{explanations}</BelowButtons>}
    </>
  );
}

/** On a phone there is no room for everything above the buttons, which must not slip away under a finger. */
function BelowButtons({ children }: { children: ReactNode }) {
  return <div className="reading-text reading-more across">{children}</div>;
}

/** Keeps its line, so that nothing moves when the value comes. */
const NoValue = () => <span aria-hidden>&nbsp;</span>;

function BalanceDial({ amount, children }: { amount: string | undefined; children?: ReactNode }) {
  const t = useT();
  return (
    <Dial
      label={t('balanceHero.label')}
      amount={amount}
      toggleLabel={t(amount === undefined ? 'balanceHero.showBalance' : 'balanceHero.hideBalance')}
      onToggle={toggleHideBalances}
    >
      {children}
    </Dial>
  );
}

function StatusLine({ shown, stalled }: { shown: StatusPresentation; stalled: boolean }) {
  const t = useT();
  if (shown.tone === 'busy') {
    const words = [shown.label, shown.pctFine].filter(Boolean).join(' ');
    return <Status tone="busy">{[words, shown.eta].filter(Boolean).join(' · ')}</Status>;
  }
  return stalled ? <Status tone="stale">{t('balanceHero.notUpdating')}</Status> : <Status tone="ready">{shown.label}</Status>;
}

function Offline() {
  const t = useT();
  return (
    <Status tone="stale">
      {t('status.deviceOffline')} · {t('balanceHero.notUpdating')}
    </Status>
  );
}

interface MovementFacts {
  status: WalletStatus;
  txs: readonly LocalTx[];
  balance: Balance;
  shown: StatusPresentation;
}

/** What comes back, arrives, leaves and matures. Each stays long enough to be read. */
function useMovements({ status, txs, balance, shown }: MovementFacts): ReactNode[] {
  const t = useT();
  const hidden = useHideBalances();
  const text = (coins: number) => (hidden ? BALANCE_MASK : coinsText(coins));
  const change = useHeldAmount(pendingChangeCoins(status), NOTICE_MS);
  const arriving = useHeldAmount(pendingInCoins(status), NOTICE_MS);
  const leaving = leavingCoins(balance);
  const sent = useHeldAmount(leaving, NOTICE_MS);

  const announced = change.shown ? change.amount : arriving.shown ? arriving.amount : 0;
  const isOwn = hasRecentLocalTx(txs);
  const changeKey = isOwn ? 'balanceHero.changeFromPayment' : 'balanceHero.changeOwnTx';
  // A service that tells change apart means somebody else's coins by what arrives.
  const isOwnArriving = isOwn && status.pending_change_tv === undefined;
  const arrivingKey = isOwnArriving ? 'balanceHero.changeFromPayment' : 'balanceHero.arrivingIncluded';

  const maturing = Math.max(0, balance.unready - announced);
  const etaSeconds = status.maturing_eta_secs ?? 0;
  const isReady = shown.phase === 'ready' || shown.phase === 'offline'; // nobody checks the chain then
  const known = etaSeconds > 0 ? 'balanceHero.maturingEta' : 'balanceHero.readyAndArriving';
  const spendable = text(balance.ready);
  return [
    announced > 0 && <em key="in">{t(change.shown ? changeKey : arrivingKey, { amount: text(announced) })}</em>,
    // Of what this device has sent, the history tells.
    sent.shown && !isOwn && (
      <em key="out">{t(leaving > 0 ? 'balanceHero.sentOnWay' : 'balanceHero.sentConfirmed', { amount: text(sent.amount) })}</em>
    ),
    maturing > NOTHING && (
      <span key="maturing">
        <RichText
          of={shown.canSpend || isReady ? known : 'balanceHero.arrivingOnly'}
          values={{ maturing: text(maturing), spendable, eta: formatStatusDuration(etaSeconds) }}
        />
      </span>
    ),
    maturing <= NOTHING && balance.unready > NOTHING && shown.canSpend && (
      <span key="ready">{t('balanceHero.readyOnly', { spendable })}</span>
    ),
  ].filter(Boolean);
}

type Pruned = 'balanceHero.prunedRebuild' | 'balanceHero.prunedRebuildFrom' | 'balanceHero.lowerBound' | 'balanceHero.lowerBoundFrom';

/** `texts`: without and with the block from which the node has everything. */
function MissingHistory({ status, texts }: { status: WalletStatus; texts: readonly [Pruned, Pruned] }) {
  const { missing_history, history_from_daa: from } = status;
  if (!missing_history) return null;
  return (
    <Notice tone="warn">
      {from === undefined ? <RichText of={texts[0]} /> : <RichText of={texts[1]} values={{ block: formatFigure(from) }} />}
    </Notice>
  );
}

function ServiceError({ error }: { error: string }) {
  const t = useT();
  return (
    <Notice tone="bad">
      {t(daemonErrorText(error))}{' '}
      <details>
        <summary>{t('daemonError.details')}</summary>
        <span className="code">{error}</span>
      </details>
    </Notice>
  );
}
