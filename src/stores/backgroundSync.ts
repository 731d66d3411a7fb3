// The phone looks for payments while the app sleeps.
import { walletdBase, walletdBearer } from '../connection/walletdBase';
import { ensureWalletToken } from '../connection/walletTokens';
import { pageLocks } from '../platform/lock';
import { phonePlugin } from '../platform/phoneShell';
import type { BackgroundSyncConfig } from '../platform/phoneShellMessages';
import { platformKind } from '../platform/platformKind';
import { getStored, removeStored, setStored } from '../platform/storage';
import { balancesHidden, onBalancesHiddenChange } from './hideBalances';
import { ORBOT_SOCKS } from '../connection/phoneServiceModel';
import { embeddedChosen, embeddedNode, embeddedTor } from '../connection/phoneServiceSettings';
import { loadLocalTxs, quietUntil } from './sentLog';

const KEY = 'bg_sync_enabled';

/** One change after the other, each with what holds when its turn comes. */
const inTurn = pageLocks();

const background = () => phonePlugin('BackgroundSync');

export function backgroundSyncAvailable(): boolean {
  return platformKind() === 'android';
}

export function backgroundSyncEnabled(): boolean {
  return backgroundSyncAvailable() && getStored(KEY) === '1';
}

export async function enableBackgroundSync(): Promise<void> {
  await inTurn('configure', async () => {
    await background().configure(backgroundConfig());
    await background().enable();
    setStored(KEY, '1');
  });
}

export async function disableBackgroundSync(): Promise<void> {
  await inTurn('configure', async () => {
    await background().disable();
    removeStored(KEY);
  });
}

/** The phone keeps nothing of the wallet for it. */
export async function forgetBackgroundSync(): Promise<void> {
  if (!backgroundSyncAvailable()) return;
  await inTurn('configure', async () => {
    await background()
      .forget()
      .catch(() => {});
    removeStored(KEY);
  });
}

/** To be called after anything changed that the checks go by. */
export async function refreshBackgroundSync(): Promise<void> {
  await inTurn('configure', async () => {
    if (!backgroundSyncEnabled()) return;
    await background()
      .configure(backgroundConfig())
      .catch(() => {}); // they go on as before
  });
}

/** Amounts that are hidden must not show in notifications either. Gives the function that ends it. */
export function hideAmountsInBackground(): () => void {
  return onBalancesHiddenChange(() => void refreshBackgroundSync());
}

function backgroundConfig(): BackgroundSyncConfig {
  return {
    baseUrl: walletdBase(),
    token: ensureWalletToken(),
    bearer: walletdBearer(),
    quietUntil: quietUntil(loadLocalTxs()),
    hideAmounts: balancesHidden(),
    embedded: embeddedChosen(),
    node: embeddedNode(),
    ...(embeddedTor() && { socks: ORBOT_SOCKS }),
  };
}
