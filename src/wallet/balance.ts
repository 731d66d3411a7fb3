// What the balance card goes by: amounts in whole coins, and which of its two faces it shows.
import type { WalletStatus } from '../connection/serviceRecords';
import { toCoins } from '../ledger/amounts';
import { FEE_CAP_SOMPI } from '../ledger/fees';
import type { LastKnownBalance } from '../stores/lastKnown';
import { type LocalTx, pendingSpentTotal } from '../stores/sentLog';
import type { StatusFacts } from './presentStatus';
import { maturingCoins, pendingChangeCoins, pendingInCoins, pendingOutCoins, spendableCoins } from './statusAmounts';

/** Less than a sompi. */
export const NOTHING = 0.000_000_01;

export interface Balance {
  total: number;
  /** On its way to others, fees included. */
  outflow: number;
  /** Part of the total that cannot be spent yet. */
  unready: number;
  ready: number;
}

export function balanceOf(status: WalletStatus, sent: readonly LocalTx[]): Balance {
  const outflow = Math.max(pendingOutCoins(status), pendingSpentTotal(sent));
  const pending = pendingInCoins(status) + pendingChangeCoins(status);
  return {
    total: Math.max(0, Number(status.balance_tv || 0) + pending - outflow),
    outflow,
    unready: maturingCoins(status) + pending,
    ready: Math.max(0, spendableCoins(status) - outflow),
  };
}

/** Of one transaction at most, in whole coins. */
const MERGE_FEE = toCoins(FEE_CAP_SOMPI);

/** What is on its way to others, in whole coins. A merge of own notes costs a fee alone, and is no payment. */
export const leavingCoins = ({ outflow }: Balance) => (outflow > MERGE_FEE ? outflow : 0);

/** The balance is being found from the start, so the number so far says little. */
export function isRebuilding(status: WalletStatus, lastKnown: LastKnownBalance | undefined): boolean {
  if (status.synced) return false;
  return !status.scanned_blocks || !lastKnown || Number(status.balance_tv || 0) < 0.995 * lastKnown.balanceTv;
}

/** Where the scan stands: while the service opens the wallet it says 0, and the last answer still holds. */
export function scanPlace(status: WalletStatus, cached: WalletStatus | undefined) {
  const resumes = Boolean(status.loading && !status.scanned_blocks && cached?.scanned_blocks && cached.chain_len);
  const { scanned_blocks = 0, chain_len = 0 } = resumes ? cached! : status;
  return { resumes, scanned: scanned_blocks, total: chain_len, from: status.birthday ?? (resumes ? cached!.birthday : undefined) };
}

interface Known {
  cached: WalletStatus | undefined;
  isBalanceKnown: boolean;
  viewOnly: boolean;
  inBrowser: boolean;
  etaSeconds: number | undefined;
  warming: boolean;
  warmingSeconds: number | undefined;
}

export function statusFacts(status: WalletStatus, known: Known): StatusFacts {
  const place = scanPlace(status, known.cached);
  return {
    online: true,
    network: status.network,
    loading: status.loading === true,
    loadingReason: status.loading_reason,
    downloadPct: status.download_pct,
    synced: status.synced === true,
    viewOnly: known.viewOnly,
    spendReady: known.viewOnly ? false : status.spend_ready,
    scannedBlocks: place.scanned,
    chainLen: place.total,
    scanFrom: place.from,
    etaSeconds: known.etaSeconds,
    haveConfirmedBalance: known.isBalanceKnown,
    nodeConnected: status.node_connected,
    blocksBehind: status.blocks_behind,
    browserMode: known.inBrowser,
    warming: known.warming,
    warmingSeconds: known.warmingSeconds,
    warmingPct: status.warming_pct,
    warmingEtaSeconds: status.warming_eta_secs,
  };
}
