// Asks the wallet service for the wallet that was in use before the last switch, so that the way back to it is fast.
import { useEffect } from 'react';
import { clock, every } from '../platform/clock';
import { browserWallet } from './browserWallet';
import { pingWallet } from './probing';
import { normalizeBase, walletdBase } from './walletdBase';
import { listWallets, previousWalletToken } from './walletRegistry';
import { activeWalletToken } from './walletTokens';

export const PREVIOUS_PING_INTERVAL_MS = 120_000;
const FIRST_PING_MS = 8_000;

export function PreviousWalletPinger() {
  useEffect(() => {
    startPreviousWalletPing();
    return stopPreviousWalletPing;
  }, []);
  return null;
}

let schedule: AbortController | undefined;

export function startPreviousWalletPing(): void {
  stopPreviousWalletPing();
  schedule = new AbortController();
  void pingNowAndThen(schedule.signal);
}

export function stopPreviousWalletPing(): void {
  schedule?.abort();
}

async function pingNowAndThen(signal: AbortSignal): Promise<void> {
  await clock.sleep(FIRST_PING_MS, signal);
  await every(PREVIOUS_PING_INTERVAL_MS, () => void pingPreviousWallet(), signal);
}

let running = false;

/** Never fails. */
export async function pingPreviousWallet(): Promise<void> {
  const token = running || document.hidden ? undefined : tokenToPing();
  if (!token) return;
  running = true;
  await pingWallet(token);
  running = false;
}

/** Only a wallet that lives on the service in use: no other may hear of it. */
function tokenToPing(): string | undefined {
  // While the wallet runs in this browser, the service is to hear nothing at all.
  if (browserWallet()?.isOn()) return undefined;
  const base = normalizeBase(walletdBase());
  const previous = listWallets().find(({ token }) => token === previousWalletToken() && token !== activeWalletToken());
  return previous && normalizeBase(previous.base) === base ? previous.token : undefined;
}
