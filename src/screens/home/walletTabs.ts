/** "receive" and "send" open a sheet over the page, the others a pane of it. */
export const WALLET_TABS = ['receive', 'send', 'history', 'signatures', 'tools', 'settings'] as const;
export type WalletTab = (typeof WALLET_TABS)[number];
export type WalletPane = Exclude<WalletTab, 'receive' | 'send'>;

export const walletTabOf = (text: string | null | undefined) => WALLET_TABS.find((tab) => tab === text);

/** A link to one of the tools opens their pane, which reads the rest of the address itself. */
export const isToolsLink = (text: string | null) => text === 'batch' || text === 'maintenance' || text === 'verify';

interface Layout {
  wide: boolean;
  phoneApp: boolean;
  /** The wallet can only be watched here. */
  viewOnly: boolean;
}

/** The panes that have a tab. A narrow page keeps the others in its settings. */
export function tabBarPanes({ wide, phoneApp, viewOnly }: Layout): WalletPane[] {
  if (!wide || viewOnly) return ['history', 'settings'];
  return phoneApp ? ['history', 'signatures', 'settings'] : ['history', 'signatures', 'tools', 'settings'];
}

/** The pane to show. Behind a sheet, and in place of one that is not to be had here, stands the history. */
export function paneOf(tab: WalletTab, { phoneApp, viewOnly }: Layout): WalletPane {
  const isThere = tab === 'settings' || (!viewOnly && (tab === 'signatures' || (tab === 'tools' && !phoneApp)));
  return isThere ? tab : 'history';
}
