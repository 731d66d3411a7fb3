// What stands below the balance: tabs, and the pane that one of them has chosen.
import Gear from 'lucide-react/icons/settings';
import { type ReactNode, Suspense } from 'react';
import '../../i18n/en/app-send';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { isPhoneApp } from '../../platform/platformKind';
import { isWatchOnlyWallet } from '../../stores/watchOnly';
import { wantsStillness } from '../../ui/appearance';
import { LinkButton } from '../../ui/LinkButton';
import { Tab, Tabs } from '../../ui/Tabs';
import { useWideLayout } from '../../ui/wideLayout';
import './WalletPanes.css';
import { paneOf, tabBarPanes, type WalletPane, type WalletTab } from './walletTabs';

interface Panes {
  pane: WalletPane;
  /** Those that have a tab. */
  bar: readonly WalletPane[];
  /** The page's only content: on a phone, whoever comes from the settings would see a balance and not what they chose. */
  isAlone: boolean;
}

export function usePanes(tab: WalletTab): Panes {
  const layout = { wide: useWideLayout(), phoneApp: isPhoneApp(), viewOnly: isWatchOnlyWallet() };
  const pane = paneOf(tab, layout);
  const bar = tabBarPanes(layout);
  return { pane, bar, isAlone: !bar.includes(pane) };
}

interface WalletPanesProps {
  panes: Panes;
  onTab: (tab: WalletTab) => void;
  /** It stays when another pane is shown: it goes on asking for news. The others begin anew, and so keep no secrets. */
  history: ReactNode;
  others: Record<Exclude<WalletPane, 'history'>, () => ReactNode>;
}

export function WalletPanes({ panes: { pane, bar, isAlone }, onTab, history, others }: WalletPanesProps) {
  const t = useT();
  return (
    <section aria-label={t('app.activityAria')}>
      {isAlone ? (
        <LinkButton onClick={() => onTab('history')}>{t('app.backToWallet')}</LinkButton>
      ) : (
        <Tabs label={t('app.sectionsAria')}>
          {bar.map((name) => (
            <Tab
              key={name}
              selected={name === pane}
              data-diag={`tab-${name}`}
              onClick={({ currentTarget }) => {
                onTab(name);
                requestAnimationFrame(() => bringUp(currentTarget));
              }}
              {...(name === 'settings' && { icon: Gear, end: true, 'aria-label': t(PANE_NAMES.settings) })}
            >
              {name !== 'settings' && t(PANE_NAMES[name])}
            </Tab>
          ))}
        </Tabs>
      )}
      <div hidden={pane !== 'history'}>{history}</div>
      {pane !== 'history' && (
        <div className="side-pane">
          <Suspense fallback={<p className="note">{t('app.loading')}</p>}>{others[pane]()}</Suspense>
        </div>
      )}
    </section>
  );
}

/** On a phone most of a pane lies below the edge of the screen. */
function bringUp(tab: HTMLElement): void {
  if (!globalThis.matchMedia?.('(max-width: 720px)').matches) return;
  tab.scrollIntoView({ block: 'start', behavior: wantsStillness() ? 'auto' : 'smooth' });
}

export const PANE_NAMES = {
  history: 'appShell.tabHistory',
  signatures: 'appShell.tabSignatures',
  tools: 'appShell.tabTools',
  settings: 'appShell.tabSettings',
} as const;
