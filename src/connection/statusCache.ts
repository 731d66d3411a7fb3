// The last status of each wallet, to show something before the wallet service has answered.
import { ageMs, clock } from '../platform/clock';
import { getStored, setStored } from '../platform/storage';
import type { WalletStatus } from './serviceRecords';
import { walletKey } from './walletTokens';

export type CachedStatus = WalletStatus & { address: string };

/** A change in one of these is written at once; the rest, such as progress, every few seconds. */
const TELLING = [
  'address',
  'synced',
  'warming',
  'node_connected',
  'balance_sompi',
  'spendable_sompi',
  'maturing_sompi',
  'pending_in_sompi',
  'pending_out_sompi',
  'pending_change_sompi',
  'note_count',
  'error',
  'missing_history',
  'watch_only',
  'private_sends',
] as const satisfies (keyof WalletStatus)[];
const PROGRESS = ['warming_done_leaves', 'warming_total_leaves', 'warming_pct', 'warming_eta_secs'] as const;
const REWRITE_AFTER_MS = 5_000;

const lastWrites = new Map<string, { telling: string; at: number }>();

export const statusCacheKey = (token?: string) => walletKey('status_cache_', token);

export function cacheStatus(status: WalletStatus, token?: string): void {
  if (!status.has_wallet || !status.address) return;
  const key = statusCacheKey(token);
  const telling = TELLING.map((name) => status[name]).join('|');
  const last = lastWrites.get(key);
  if (last?.telling === telling && ageMs(last.at) < REWRITE_AFTER_MS) return;
  setStored(key, JSON.stringify({ ...status, ...scanBefore(status) }));
  lastWrites.set(key, { telling, at: clock.now() });
}

/** A service that still opens the wallet says nothing of its scan, which goes on where it stood. */
function scanBefore({ loading, scanned_blocks: scanned }: WalletStatus): Partial<WalletStatus> {
  const before = loading && !scanned ? cachedStatus() : undefined;
  if (!before?.scanned_blocks || !before.chain_len) return {};
  const { scanned_blocks, chain_len, birthday } = before;
  return { scanned_blocks, chain_len, ...(birthday !== undefined && { birthday }) };
}

/** Without what was true only at that moment: an error, and how far a preparation had come. */
export function cachedStatus(token?: string): CachedStatus | undefined {
  try {
    const stored: WalletStatus | null = JSON.parse(getStored(statusCacheKey(token)) ?? 'null');
    if (!stored?.has_wallet || typeof stored.address !== 'string' || !stored.address) return undefined;
    for (const name of [...PROGRESS, 'trouble'] as const) delete stored[name];
    return { ...stored, address: stored.address, warming: false, error: null };
  } catch {
    return undefined;
  }
}
