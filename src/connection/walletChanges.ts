// Which wallets there are, and which one is in use: whoever shows it hears of changes here.

const KEYS: readonly (string | null)[] = ['wallets_v1', 'wallets_removed_v1', 'wallet_token'];

export function announceWallets(): void {
  globalThis.dispatchEvent?.(new Event('wallets-changed'));
}

/** In every tab. Gives the function that ends it. */
export function onWalletsChange(listener: () => void): () => void {
  const otherTab = ({ key }: StorageEvent) => {
    if (key === null || KEYS.includes(key)) listener();
  };
  globalThis.addEventListener?.('wallets-changed', listener);
  globalThis.addEventListener?.('storage', otherTab);
  return () => {
    globalThis.removeEventListener?.('wallets-changed', listener);
    globalThis.removeEventListener?.('storage', otherTab);
  };
}
