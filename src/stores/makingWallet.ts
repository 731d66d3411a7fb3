import { fetchExplorerTip, walletdApi } from '../connection/endpoints';
import { earliest, plausibleTip } from '../custody/birthdays';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { withLock } from '../platform/lock';

/**
 * Wallets come to this device one at a time, or two tabs would take the phrase or the account from each other. Whoever is
 * second hears of it, unless he `waits`: a service may take three minutes for the first.
 */
export function makingWallet<Result>(work: () => Promise<Result>, { waits = false } = {}): Promise<Result> {
  const refuse = () => Promise.reject<Result>(new Error(t('onboard.beingMade')));
  return withLock('new-wallet', work, waits ? undefined : refuse);
}

/** The newest blocks may be taken back, and what is paid to the wallet at once can then land in earlier ones. */
const BLOCKS_BEFORE = 100;

/**
 * The DAA score of now: a wallet that is made now has no coins from before. Service, explorer and clock may each be wrong,
 * so the earliest word counts: a start too early costs time, one too late hides coins wherever the wallet is restored.
 */
export async function birthdayOfNewWallet(): Promise<number> {
  const [{ daa_score: tip = 0 }, seen] = await Promise.all([walletdApi.status(), fetchExplorerTip()]);
  if (!(tip > 0)) throw new Error(t('onboard.connectingWhy'));
  return Math.max(1, earliest([plausibleTip(tip), seen]) - BLOCKS_BEFORE);
}
