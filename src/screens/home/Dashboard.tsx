import { Suspense, useState } from 'react';
import { ChatKey } from '../../chat/ChatKey';
import { relayUrl } from '../../chat/relayAddress';
import { browserWallet } from '../../connection/browserWallet';
import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-send';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import type { LocalTx } from '../../stores/sentLog';
import { isWatchOnlyWallet } from '../../stores/watchOnly';
import { Button } from '../../ui/Button';
import { extra, later } from '../../ui/later';
import { Opening } from '../../ui/Opening';
import { takeFocus } from '../../ui/takeFocus';
import { canSpendNow } from '../../wallet/presentStatus';
import { pendingInCoins, pendingOutCoins } from '../../wallet/statusAmounts';
import type { Stale } from '../../wallet/statusLoop';
import { BalanceHero } from './BalanceHero';
import { HistoryList } from '../history/HistoryList';
import { PANE_NAMES, usePanes, WalletPanes } from './WalletPanes';
import type { WalletTab } from './walletTabs';

const SettingsPane = later(async () => (await import('../settings/SettingsPane')).SettingsPane);
const SignaturesCard = later(async () => (await import('../proofs/SignaturesCard')).SignaturesCard);
const NoteMaintenance = later(async () => (await import('../send/NoteMaintenance')).NoteMaintenance);
const WalletTools = later(async () => (await import('../tools/WalletTools')).WalletTools, { ahead: false });
const ConsolidateDialog = later(async () => (await import('../send/ConsolidateDialog')).ConsolidateDialog);

const UnpaidList = extra(async () => (await import('./UnpaidList')).UnpaidList);
const UpdateBanners = extra(async () => (await import('./UpdateBanners')).UpdateBanners);

interface DashboardProps {
  /** It was made or brought back just now, and takes the place of the screens for that. */
  isNew: boolean;
  status: WalletStatus;
  txs: readonly LocalTx[];
  stale: Stale | undefined;
  tab: WalletTab;
  onTab: (tab: WalletTab) => void;
  /** The first transaction of the last payment. */
  justSent: string | undefined;
  onSendAnother: (to?: string) => void;
  /** Asks for the status at once. */
  onRefresh: () => void;
}

export function Dashboard({ isNew, status, txs, stale, tab, onTab, justSent, onSendAnother, onRefresh }: DashboardProps) {
  const t = useT();
  const isViewOnly = isWatchOnlyWallet();
  const canSend = canSpendNow({ online: true, network: status.network, synced: status.synced === true, spendReady: status.spend_ready });
  const [isManaging, setManaging] = useState(false);
  const panes = usePanes(tab);
  const canManage = canSend && !isViewOnly && !browserWallet()?.isOn();
  return (
    <main className="page">
      <h1 className="unseen" ref={isNew ? takeFocus : undefined}>
        {t(panes.isAlone ? PANE_NAMES[panes.pane] : 'app.overviewAria')}
      </h1>
      <section className="stack split" hidden={panes.isAlone} aria-label={t('app.overviewAria')}>
        <BalanceHero status={status} txs={txs} stale={stale} onManageNotes={canManage ? () => setManaging(true) : undefined} />
        <div className="keys doing">
          <Button aria-label={t('app.receiveAria')} onClick={() => onTab('receive')}>
            {t('app.receive')}
          </Button>
          {isViewOnly ? (
            <p className="note" role="status">
              <b>{t('app.viewOnly')}</b> · {t('app.viewOnlyDetail')}
            </p>
          ) : (
            <Button kind="primary" aria-label={t('app.sendAria')} disabled={!canSend} onClick={() => onTab('send')}>
              {t('app.send')}
            </Button>
          )}
          {relayUrl() && <ChatKey myAddress={status.address ?? undefined} onTip={isViewOnly ? undefined : onSendAnother} />}
        </div>
      </section>
      {/* Below the buttons: they come when somebody may be about to press those. */}
      <Suspense>{isDesktop() && <UpdateBanners />}</Suspense>
      <Suspense>{panes.pane === 'history' && !isViewOnly && <UnpaidList />}</Suspense>
      <WalletPanes
        panes={panes}
        onTab={onTab}
        history={
          <HistoryList
            txs={txs}
            balanceVesh={Number(status.balance_tv ?? 0)}
            arrivingVesh={pendingInCoins(status)}
            leavingVesh={pendingOutCoins(status)}
            justSent={justSent}
            {...(!isViewOnly && { onSendAnother })}
            synced={status.synced === true}
          />
        }
        others={{
          signatures: () => <SignaturesCard status={status} />,
          tools: () => <WalletTools status={status} onRefresh={onRefresh} />,
          settings: () => <SettingsPane status={status} />,
        }}
      />
      <Suspense>
        {!isViewOnly && (
          <NoteMaintenance status={status} busy={isManaging || tab === 'send' || justSent !== undefined} onMerged={onRefresh} />
        )}
      </Suspense>
      <Suspense fallback={<Opening />}>
        {isManaging && (
          <ConsolidateDialog
            status={status}
            onClose={() => setManaging(false)}
            onDone={() => {
              setManaging(false);
              onRefresh();
            }}
          />
        )}
      </Suspense>
    </main>
  );
}
