/** "receive" and "send" open a sheet over the page, the others a pane of it. */
export const WALLET_TABS = ['receive', 'send', 'history', 'settings'] as const;
export type WalletTab = (typeof WALLET_TABS)[number];

export const walletTabOf = (text: string | null | undefined) => WALLET_TABS.find((tab) => tab === text);
