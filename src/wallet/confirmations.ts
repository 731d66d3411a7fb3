// Looks up how deep the payments sent from this device lie in the chain.
import { fetchExplorerTx } from '../connection/endpoints';
import { clock } from '../platform/clock';
import { privacyEndpoint } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { countConfirmationTry, type LocalTx, recordTxConfirmations } from '../stores/sentLog';
import { confCheckDelay } from './statusRules';

export const MAX_CONF_CHECKS = 12;
export const MAX_CONF_TRIES = 120;
const CONF_RECENT_MS = 3_600_000;

export class Confirmations {
  /** When each payment is looked up next. While it is being looked up: never. */
  readonly #due = new Map<string, number>();

  async check(txs: readonly LocalTx[]): Promise<void> {
    // Without an explorer nobody looks, and that is no sign of a payment that is missing.
    if (!privacyEndpoint('/chain', settings.explorer)) return;
    const now = clock.now();
    const wanted = txs.filter((tx) => isOpen(tx, now) && (this.#due.get(tx.txid) ?? 0) <= now).slice(0, MAX_CONF_CHECKS);
    await Promise.all(wanted.map((tx) => this.#lookUp(tx)));
  }

  async #lookUp(tx: LocalTx): Promise<void> {
    this.#due.set(tx.txid, Infinity);
    const found = await fetchExplorerTx(tx.txid);
    this.#due.set(tx.txid, clock.now() + confCheckDelay(tx, found?.confirmations, clock.now()));
    if (found) recordTxConfirmations(tx.txid, found.confirmations);
    else countConfirmationTry(tx.txid);
  }
}

const isOpen = ({ pending, ts, confs, confTries = 0 }: LocalTx, now: number) =>
  pending || now - ts < CONF_RECENT_MS || (!confs && confTries < MAX_CONF_TRIES);
