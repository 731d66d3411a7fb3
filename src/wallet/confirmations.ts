// Looks up how deep the payments sent from this device lie in the chain.
import { browserWallet } from '../connection/browserWallet';
import { fetchExplorerTx, walletdApi } from '../connection/endpoints';
import { clock } from '../platform/clock';
import { privacyEndpoint } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { countConfirmationTry, type LocalTx, recordTxConfirmations } from '../stores/sentLog';
import { confCheckDelay } from './statusRules';

export const MAX_CONF_CHECKS = 12;
export const MAX_CONF_TRIES = 120;
const CONF_RECENT_MS = 3_600_000;
const RECENT_ROWS = 100;

export class Confirmations {
  /** When each payment is looked up next. While it is being looked up: never. */
  readonly #due = new Map<string, number>();

  async check(txs: readonly LocalTx[]): Promise<void> {
    const inBrowser = browserWallet()?.isOn() === true;
    // Without an explorer nobody looks, and that is no sign of a payment that is missing.
    if (!inBrowser && !privacyEndpoint('/chain', settings.explorer)) return;
    const now = clock.now();
    const wanted = txs.filter((tx) => isOpen(tx, now) && (this.#due.get(tx.txid) ?? 0) <= now).slice(0, MAX_CONF_CHECKS);
    if (wanted.length === 0) return;
    // An explorer would learn whose payments they are, so a wallet that reads the chain itself looks there.
    const find = inBrowser ? inHistory() : ({ txid }: LocalTx) => fetchExplorerTx(txid);
    await Promise.all(wanted.map((tx) => this.#lookUp(tx, find)));
  }

  async #lookUp(tx: LocalTx, find: LookUp): Promise<void> {
    this.#due.set(tx.txid, Infinity);
    const found = await find(tx);
    this.#due.set(tx.txid, clock.now() + confCheckDelay(tx, found?.confirmations, clock.now()));
    if (found) recordTxConfirmations(tx.txid, found.confirmations);
    else countConfirmationTry(tx.txid);
  }
}

type LookUp = (tx: LocalTx) => ReturnType<typeof fetchExplorerTx>;

function inHistory(): LookUp {
  const asked = walletdApi.history(RECENT_ROWS).catch(() => undefined); // asked again soon
  return async ({ txid, confs = 0 }) => {
    const page = await asked;
    const confirmations = page?.rows.find((row) => row.txid === txid)?.confs;
    if (confirmations !== undefined) return { confirmations };
    // The newest blocks count as waiting.
    return page?.pendingOutgoing.some((sent) => sent.txid === txid) ? { confirmations: confs } : undefined;
  };
}

const isOpen = ({ pending, ts, confs, confTries = 0 }: LocalTx, now: number) =>
  pending || now - ts < CONF_RECENT_MS || (!confs && confTries < MAX_CONF_TRIES);
