// The wallet: what its service says decides which screen stands here.
import { Suspense, useCallback, useEffect, useState } from 'react';
import { embeddedChosen } from '../../connection/phoneServiceSettings';
import { activeWalletToken } from '../../connection/walletTokens';
import { adoptDeviceMnemonic } from '../../custody/accounts';
import { getDeviceSeed, seedMatchesAddress } from '../../custody/deviceSeeds';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { coinsText } from '../../ledger/amounts';
import { useStored } from '../../platform/useStored';
import { refreshBackgroundSync } from '../../stores/backgroundSync';
import { engineBusy, reloadWhenIdle } from '../../stores/engineBusy';
import { balancesHidden } from '../../stores/hideBalances';
import { takePendingPaymentLink } from '../../stores/links';
import { useLocalTxs } from '../../stores/sentLog';
import { isWatchOnlyWallet } from '../../stores/watchOnly';
import { hapticSuccess, installClickHaptics } from '../../ui/haptics';
import { extra, later, loadScreensAhead } from '../../ui/later';
import { LanguageButton, LanguageNotice } from '../../ui/LanguagePicker';
import { LinkButton } from '../../ui/LinkButton';
import { showSystemNotification } from '../../ui/notifications';
import { Opening } from '../../ui/Opening';
import { Reading } from '../../ui/Reading';
import { Scale } from '../../ui/Scale';
import { useScreenName } from '../../ui/screenName';
import { useToast } from '../../ui/Toasts';
import { TopLine } from '../../ui/TopLine';
import { balanceOf } from '../../wallet/balance';
import { forgetPayment, type PaymentUnderWay, sentAtOnce, usePayment } from '../../wallet/paymentUnderWay';
import { useWalletView } from '../../wallet/useWalletView';
import { useBackupPrompt } from '../backup/backupPrompt';
import { ConnectionButton } from '../connect/ConnectionButton';
import { Onboarding } from '../wallets/Onboarding';
import { WalletBar } from './WalletBar';
import { TopLineNotices, WalletNotices } from './WalletNotices';
import { isToolsLink, type WalletTab, walletTabOf } from './walletTabs';

export const Dashboard = later(async () => (await import('./Dashboard')).Dashboard);
const SendCard = later(async () => (await import('../send/SendCard')).SendCard);
const ReceiveCard = later(async () => (await import('../receive/ReceiveCard')).ReceiveCard);
const SettingsPane = later(async () => (await import('../settings/SettingsPane')).SettingsPane);
const SeedBackup = later(async () => (await import('../backup/SeedBackup')).SeedBackup);
const WalletdSetup = later(async () => (await import('../connect/WalletdSetup')).WalletdSetup);
const RecoverWallet = later(async () => (await import('../wallets/RecoverWallet')).RecoverWallet);

/** For some only: these don't load ahead. */
const BackgroundPermissionPrompt = extra(async () => (await import('./BackgroundPermissionPrompt')).BackgroundPermissionPrompt);
const PreviousWalletPinger = extra(async () => (await import('../../connection/previousWalletPing')).PreviousWalletPinger);

export interface AppProps {
  /** Of the address: opens a tab once. */
  routeTab: string | null;
  /** The settings have an address of their own. */
  settings: boolean;
  /** Goes to the plain address. */
  onClearRoute: () => void;
}

export function App({ routeTab, settings, onClearRoute }: AppProps) {
  const t = useT();
  const toasts = useToast();
  const { view, loop } = useWalletView(useTellReceived());
  const { status, reachable } = view;
  const txs = useLocalTxs();
  const backup = useBackupPrompt();
  const [tab, setTab] = useState<WalletTab>(walletTabOf(routeTab) ?? 'history');
  const [justSent, setJustSent] = useState<string>();
  const [isNew, setNew] = useState(false);
  const isOnPhone = useStored(embeddedChosen);
  /** Each order has a form of its own; `to` is what it starts from. */
  const [order, setOrder] = useState<{ id: number; to?: string | undefined }>({ id: 0 });

  const payment = usePayment(activeWalletToken());
  const sent = payment && sentAtOnce(payment);
  const asked = settings ? undefined : walletTabOf(routeTab);
  // Whoever comes back to a payment sees how it goes, and what became of it, whatever link led here.
  const wanted = payment && !sent ? 'send' : engineBusy() ? undefined : asked;
  if (wanted && wanted !== tab) setTab(wanted);
  const [lastRoute, setLastRoute] = useState<string | null>(null);
  if (routeTab !== lastRoute) {
    setLastRoute(routeTab);
    if (isToolsLink(routeTab) && !engineBusy()) setTab('tools');
  }
  // "Back" leaves a sheet too, and who comes back from the settings wants the wallet, not the tools that they led to.
  const [wasInSettings, setInSettings] = useState(settings);
  if (settings !== wasInSettings) {
    setInSettings(settings);
    if (settings && !engineBusy()) setTab('history');
  }
  useEffect(() => {
    if (asked) onClearRoute();
  }, [asked, onClearRoute]);
  useScreenName(`wallet.${settings ? 'settings' : tab}`);
  useEffect(installClickHaptics, []);
  const isKnown = reachable !== undefined;
  useEffect(() => {
    if (isKnown) void loadScreensAhead();
  }, [isKnown]);
  useEffect(() => void refreshBackgroundSync(), []);
  useAnotherTabsWallet();
  usePhraseOfDevice(status?.address);

  const show = (next: WalletTab) => {
    setTab(next);
    if (tab === 'tools' && next !== tab) onClearRoute(); // the tool's name there would open it again after a reload
    if (next !== 'history') setJustSent(undefined);
  };
  const sendTo = useCallback((to?: string) => {
    if (isWatchOnlyWallet()) return toasts.show('info', t('app.viewOnly'), t('app.viewOnlyDetail'));
    setJustSent(undefined);
    setOrder(({ id }) => ({ id: id + 1, to }));
    setTab('send');
  }, [toasts, t]);
  usePaymentLinks(sendTo, tab, payment);
  // One that went well leads to the history.
  const [shownSent, setShownSent] = useState<typeof sent>();
  if (sent && sent !== shownSent) {
    setShownSent(sent);
    setJustSent(sent[0]?.txid);
    setTab('history');
  }
  useEffect(() => {
    if (!sent) return;
    forgetPayment(activeWalletToken());
    hapticSuccess();
    void loop.poll();
  }, [sent, loop]);

  const hasWallet = reachable === true && status?.has_wallet === true;
  const isOpen = hasWallet && !backup.prompt;
  const close = () => !engineBusy() && setTab('history');

  /** A new wallet opens with its balance, also when it was added in the settings. */
  function openNew(): void {
    setNew(true);
    onClearRoute();
    void loop.poll();
  }
  function startOver(): void {
    setNew(false);
    loop.startOver();
  }
  async function backedUp(): Promise<void> {
    await backup.done();
    openNew();
  }

  function body() {
    if (reachable === undefined && !status) return <Connecting offline={view.offline} />;
    if (!reachable) return <WalletdSetup failure={view.failure} />;
    if (backup.prompt) return <SeedBackup {...backup.prompt} onDone={backedUp} />;
    if (view.recover) return <RecoverWallet onRecovered={() => void loop.poll()} onStartOver={startOver} />;
    // Made just now, and the service has not been asked since.
    if (!status?.has_wallet && isNew) return <Connecting offline={view.offline} />;
    if (!status?.has_wallet) return <Onboarding status={status} onImported={openNew} />;
    if (settings) {
      return (
        <main className="page narrow">
          <h1 className="unseen">{t('app.settingsAria')}</h1>
          <div className="helpers">
            <LinkButton onClick={onClearRoute}>{t('app.backToWallet')}</LinkButton>
          </div>
          <SettingsPane status={status} />
        </main>
      );
    }
    const rest = { txs, tab, justSent, stalled: view.stalled, offline: view.offline, onTab: show, onSendAnother: sendTo, onRefresh: () => void loop.poll() };
    return <Dashboard isNew={isNew} status={status} {...rest} />;
  }

  return (
    <>
      <TopLine start={<WalletBar />}>
        <TopLineNotices />
        {status?.has_wallet && <ConnectionButton />}
        <LanguageButton compact />
      </TopLine>
      {status?.has_wallet && <LanguageNotice />}
      <WalletNotices hasWallet={status?.has_wallet} />
      <Suspense fallback={<Connecting offline={view.offline} />}>{body()}</Suspense>
      <Suspense>
        {status?.has_wallet && <PreviousWalletPinger />}
        {isOnPhone && <BackgroundPermissionPrompt />}
      </Suspense>
      <Suspense fallback={<Opening />}>
        {isOpen && tab === 'receive' && <ReceiveCard status={status} onClose={close} />}
        {isOpen && tab === 'send' && !isWatchOnlyWallet() && (
          <SendCard
            key={order.id}
            status={status}
            outflow={balanceOf(status, txs).outflow}
            prefillTo={order.to}
            onPrefillConsumed={() => setOrder(({ id }) => ({ id }))}
            onClose={close}
          />
        )}
      </Suspense>
    </>
  );
}

function Connecting({ offline }: { offline: boolean }) {
  const t = useT();
  return (
    <main className="page split opening">
      <Reading across scale={<Scale />} />
      <section className="stack stack-close" role="status">
        <h1 className="display">{t('app.connectTitle')}</h1>
        <p className="quiet">
          {offline ? t('status.deviceOffline') : `${t('app.connectPillZk')} · ${t('app.connectPillSync')}`}
        </p>
      </section>
    </main>
  );
}

function useTellReceived() {
  const t = useT();
  const toasts = useToast();
  return (amountTv: number, whileAway: boolean) => {
    const amount = coinsText(amountTv);
    const hidden = balancesHidden();
    if (!whileAway) {
      const body = hidden ? t('app.receivedNotifBodyHidden') : t('app.receivedNotifBody', { amount });
      showSystemNotification(t('app.receivedNotifTitle'), body);
    }
    toasts.show('good', hidden ? t('app.receivedToastHidden') : t('app.receivedToast', { amount }));
    hapticSuccess();
  };
}

/** Another tab has chosen another wallet, or removed this one: nobody may be given its address any more. */
function useAnotherTabsWallet(): void {
  useEffect(() => {
    const token = activeWalletToken();
    const follow = ({ key, newValue }: StorageEvent) => {
      if (key === 'wallet_token' && (newValue ?? undefined) !== token) void reloadWhenIdle();
    };
    window.addEventListener('storage', follow);
    return () => window.removeEventListener('storage', follow);
  }, []);
}

/** Opens the form with a payment link that came from outside. One that comes during a payment waits for its end. */
function usePaymentLinks(open: (link: string) => void, tab: WalletTab, payment: PaymentUnderWay | undefined): void {
  useEffect(() => {
    const take = () => {
      const link = engineBusy() ? undefined : takePendingPaymentLink();
      if (link) open(link);
    };
    take();
    window.addEventListener('vesh-payment-link', take);
    return () => window.removeEventListener('vesh-payment-link', take);
  }, [open, tab, payment]);
}

/** A device that has a wallet's phrase can make further accounts from it. */
function usePhraseOfDevice(address: string | null | undefined): void {
  useEffect(() => {
    const [token, seed] = [activeWalletToken(), getDeviceSeed()];
    if (!token || !seed || !address) return;
    const adopt = async () => {
      if (await seedMatchesAddress(seed, address)) await adoptDeviceMnemonic(token, seed);
    };
    adopt().catch(() => {}); // tried again the next time
  }, [address]);
}
