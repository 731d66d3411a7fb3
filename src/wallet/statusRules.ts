// How one answer of the wallet service changes what is shown: data in, data out. A service that flaps for a moment must
// not make the screen flap, and a wallet that it forgets is not gone.
import type { WalletStatus } from '../connection/serviceRecords';
import { ageMs } from '../platform/clock';
import type { LocalTx } from '../stores/sentLog';

const SYNCED_HOLD_MS = 6_000;
/** A scan that is behind by less is soon there, or goes on where the chain was reorged. */
const LONG_WAY_BLOCKS = 2_000;
const WARMING_DELAY_MS = 8_000;
const NODE_DOWN_DELAY_MS = 6_000;
export const LOST_GRACE_POLLS = 10;
/** With a wallet service on this device, which may be starting. */
export const LOST_GRACE_MS = 150_000;
const REWATCH_MS = 20_000;
/** The second time may still do, before the screen gives way. */
const LOST_HOLD_MS = 25_000;

/** What the rules remember from one answer to the next. Times are milliseconds. */
export interface StatusMemory {
  notSyncedSince?: number;
  warmingSince?: number;
  nodeDownSince?: number;
  missingPolls: number;
  missingSince?: number;
  /** Since it is missing, the wallet was registered again for the first and the last time. */
  firstRewatchAt?: number;
  rewatchedAt?: number;
  isRewatching: boolean;
  /** This device has nothing to register it with. */
  hasNoKey: boolean;
}

export const NEW_MEMORY: StatusMemory = { missingPolls: 0, isRewatching: false, hasNoKey: false };

/** What the device knows of its wallet. */
export interface WalletFacts {
  address?: string | undefined;
  /** The wallet service runs on this device, and has known the wallet: it may be starting. */
  isLocalService: boolean;
}

export interface Judged {
  memory: StatusMemory;
  shown: WalletStatus;
  /** Register the wallet again. */
  rewatch: boolean;
  /** The service has lost the wallet: it doesn't take it back, or only the user has what it takes. */
  lost?: 'refused' | 'to recover';
}

const since = (holds: boolean, before: number | undefined, now: number) => (holds ? (before ?? now) : undefined);
/** A clock that was set back must not hold anything up. */
const passed = (from: number | undefined, now: number) => (from === undefined ? Infinity : ageMs(from, now));

/** `before`: what is shown now. */
export function judgeStatus(
  answer: WalletStatus,
  before: WalletStatus | undefined,
  memory: StatusMemory,
  facts: WalletFacts,
  now: number,
): Judged {
  const times = {
    notSyncedSince: since(!answer.synced, memory.notSyncedSince, now),
    warmingSince: since(answer.warming === true, memory.warmingSince, now),
    nodeDownSince: since(answer.node_connected === false, memory.nodeDownSince, now),
  };
  const { node_connected, trouble: newTrouble, ...others } = answer;
  // Perhaps on an earlier visit. What was never there does not flap either.
  const wasLost = !before || before.node_connected === false;
  const hidesLostNode = node_connected === false && !wasLost && passed(times.nodeDownSince, now) < NODE_DOWN_DELAY_MS;
  // What was said of a slow one stays until it counts as lost.
  const trouble = hidesLostNode ? before.trouble : newTrouble;
  // A scan that begins anew, or that a computer slept through, has found only a part of the balance.
  const known = Math.max(before?.scanned_blocks ?? 0, answer.chain_len ?? 0);
  const isFar = known - (answer.scanned_blocks ?? Infinity) >= LONG_WAY_BLOCKS;
  const isStillSynced = !answer.loading && !isFar && before?.synced === true && passed(times.notSyncedSince, now) < SYNCED_HOLD_MS;
  const smoothed: WalletStatus = {
    ...others,
    ...(node_connected !== undefined && !hidesLostNode && { node_connected }),
    ...(trouble && { trouble }),
    synced: answer.synced === true || isStillSynced,
    warming: answer.warming === true && passed(times.warmingSince, now) >= WARMING_DELAY_MS,
  };
  return judgeMissing(smoothed, before, defined({ ...memory, ...times }), facts, now);
}

function judgeMissing(
  answer: WalletStatus,
  before: WalletStatus | undefined,
  memory: StatusMemory,
  facts: WalletFacts,
  now: number,
): Judged {
  if (answer.has_wallet) {
    const { missingSince: _, firstRewatchAt: __, rewatchedAt: ___, ...rest } = memory;
    return { memory: { ...rest, missingPolls: 0, hasNoKey: false }, shown: answer, rewatch: false };
  }
  const missing = { ...memory, missingPolls: memory.missingPolls + 1, missingSince: memory.missingSince ?? now };
  const isLost = before?.has_wallet === true || facts.address !== undefined;
  if (!isLost) return { memory: missing, shown: answer, rewatch: false };

  const inGrace =
    missing.missingPolls <= LOST_GRACE_POLLS || (facts.isLocalService && passed(missing.missingSince, now) < LOST_GRACE_MS);
  if (!inGrace && memory.hasNoKey) return { memory: missing, shown: answer, rewatch: false, lost: 'to recover' };

  const rewatch = !inGrace && !memory.isRewatching && passed(memory.rewatchedAt, now) >= REWATCH_MS;
  const firstRewatchAt = memory.firstRewatchAt ?? now;
  const isRefused = !inGrace && passed(firstRewatchAt, now) >= LOST_HOLD_MS;
  // Whatever a service that does not know it calls its address: nobody has looked at that.
  const address = before?.address ?? facts.address ?? null;
  const synced = answer.synced === true;
  return {
    memory: rewatch ? { ...missing, firstRewatchAt, rewatchedAt: now, isRewatching: true } : missing,
    // It holds as much as before, too.
    shown: { ...answer, ...before, has_wallet: true, address, synced, spend_ready: synced },
    rewatch,
    ...(isRefused && { lost: 'refused' }),
  };
}

/** Without the members that are undefined. */
function defined<Value extends object>(value: { [Key in keyof Value]: Value[Key] | undefined }): Value {
  return Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as Value;
}

const SHOWN = [
  'has_wallet',
  'address',
  'synced',
  'warming',
  'warming_pct',
  'warming_eta_secs',
  'spend_ready',
  'loading',
  'loading_reason',
  'download_pct',
  'node_connected',
  'balance_tv',
  'spendable_tv',
  'maturing_tv',
  'maturing_eta_secs',
  'pending_in_tv',
  'pending_out_tv',
  'pending_change_tv',
  'note_count',
  'error',
  'trouble',
  'missing_history',
  'history_from_daa',
  'watch_only',
  'private_sends',
  'network',
] as const satisfies (keyof WalletStatus)[];
const SHOWN_WHILE_SCANNING = ['scanned_blocks', 'chain_len', 'blocks_behind'] as const;

/** Nothing that a screen shows differs. */
export function sameStatus(one: WalletStatus, other: WalletStatus): boolean {
  const fields = [...SHOWN, ...(one.synced ? [] : SHOWN_WHILE_SCANNING), ...(one.has_wallet ? [] : (['daa_score'] as const))];
  return fields.every((field) => one[field] === other[field]);
}

export const POLL_BACKOFF_FAILURES = 120;
export const POLL_BACKOFF_MS = 15_000;

/** After many failures the service is asked less often. */
export function pollBackedOff(failures: number, lastPollAt: number | undefined, now: number): boolean {
  return failures >= POLL_BACKOFF_FAILURES && passed(lastPollAt, now) < POLL_BACKOFF_MS;
}

export interface FailureFacts {
  timedOut: boolean;
  unauthorized: boolean;
  /** A payment or a merge is under way, or the desktop switches its node. */
  isLenient: boolean;
  /** The phone's own service is being started again. */
  isRestarting: boolean;
  /** No status is known yet: nothing is shown that would have to give way. */
  isFirst: boolean;
}

/** How many failures in a row until the wallet gives way to the screen about its service. */
export function toleranceOf({ timedOut, unauthorized, isLenient, isRestarting, isFirst }: FailureFacts): number {
  if (unauthorized) return 1;
  if (isLenient) return 120;
  if (isRestarting) return 60;
  if (timedOut && isFirst) return 1; // or a newcomer would wait for two minutes before an empty screen
  return timedOut ? 12 : 5;
}

/** How long until an own payment is looked up again. */
export function confCheckDelay({ ts }: Pick<LocalTx, 'ts'>, confirmations: number | undefined, now: number): number {
  const age = now - ts;
  const steps = confirmations ? [5_000, 5_000, 15_000, 60_000] : [1_000, 2_000, 5_000, 30_000];
  return steps[[30_000, 120_000, 600_000, Infinity].findIndex((limit) => age < limit)] ?? steps[3]!;
}
