// What the screens are told of a wallet that runs in this browser, in the words of a wallet service.
import { amountFields } from '../../connection/amountFields';
import type { WalletStatus } from '../../connection/serviceRecords';
import { ageMs } from '../../platform/clock';
import type { SyncStatus } from '../workerMessages';

/** A page that is opened again reads the few blocks since then, and nobody need hear of it. */
const FRESH_MS = 600_000;

export interface ScanFacts {
  address: string;
  birthday: number;
  privateSends: boolean;
  /** The worker's newest word; undefined until it has one. */
  sync: SyncStatus | undefined;
  /** What the wallet's screen was told last, also on an earlier visit. */
  before: WalletStatus | undefined;
  /** When the scan was last complete, in milliseconds. */
  syncedAt: number;
  now: number;
}

export function browserStatus({ address, birthday, privateSends, sync, before, syncedAt, now }: ScanFacts): WalletStatus {
  const isFresh = ageMs(syncedAt, now) < FRESH_MS;
  const wallet = {
    has_wallet: true,
    address,
    birthday,
    network: 'mainnet',
    watch_only: false,
    private_sends: privateSends,
    updated_unix: Math.floor(syncedAt / 1_000),
  };
  if (!sync || (sync.phase === 'starting' && sync.scanned === 0)) {
    return { ...before, ...wallet, loading: !before, synced: before?.synced === true && isFresh, spend_ready: false };
  }
  const { phase, scanned, tip, spendReady, anchorKnown, downloadDone = 0, downloadTotal = 0 } = sync;
  const isSynced = phase === 'synced';
  const trouble = sync.trouble ?? (sync.unsaved && 'unsaved');
  return {
    ...wallet,
    node_connected: phase !== 'error' || sync.trouble !== 'gateway',
    daa_score: tip,
    chain_len: Math.max(tip, scanned),
    synced: isSynced || (isFresh && (phase === 'starting' || phase === 'tip')),
    spend_ready: isSynced && spendReady === true,
    scanned_blocks: scanned || birthday,
    download_pct: downloadTotal > 0 ? Math.min(99, Math.floor((100 * downloadDone) / downloadTotal)) : null,
    maturing_eta_secs: sync.maturingEtaSecs ?? null,
    note_count: sync.notes,
    ...(trouble && { trouble }),
    ...amountFields({
      balance_sompi: sync.balanceSompi,
      spendable_sompi: sync.spendableSompi ?? '0',
      // Before there is an anchor, nobody knows what is mature.
      maturing_sompi: ((spendReady || anchorKnown) && sync.maturingSompi) || '0',
      pending_in_sompi: sync.pendingInSompi ?? '0',
      pending_out_sompi: sync.pendingOutSompi ?? '0',
      pending_change_sompi: sync.pendingChangeSompi ?? '0',
    }),
  };
}

/** `tip`: 0 when the gateway does not answer. */
export function noWalletStatus(tip: number): WalletStatus {
  return { has_wallet: false, network: 'mainnet', node_connected: tip > 0, daa_score: tip, chain_len: tip, synced: false };
}
