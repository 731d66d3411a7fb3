import '../i18n/en/additions';
import { t } from '../i18n/translate';
import { withLock } from '../platform/lock';

/**
 * Wallets come to this device one at a time, or two tabs would take the phrase or the account from each other. Whoever is
 * second hears of it: a service may take three minutes for the first.
 */
export function makingWallet<Result>(work: () => Promise<Result>): Promise<Result> {
  return withLock('new-wallet', work, () => Promise.reject(new Error(t('onboard.beingMade'))));
}
