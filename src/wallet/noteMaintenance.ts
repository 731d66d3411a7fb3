// While the wallet's screen is open, its smallest notes are merged now and then, so that a payment always fits into one
// transaction.
import { useEffect, useRef } from 'react';
import { browserWallet } from '../connection/browserWallet';
import type { WalletStatus } from '../connection/serviceRecords';
import { walletKey } from '../connection/walletTokens';
import { FULL_TX_FEE_SOMPI, MAX_INPUTS_PER_TX } from '../ledger/fees';
import type { Network } from '../ledger/keys';
import { ageMs, clock, every } from '../platform/clock';
import { getStored, removeStored, setStored } from '../platform/storage';
import { embeddedChosen } from '../connection/phoneServiceSettings';
import { consolidateNotes } from './consolidate';
import { runMaintenancePass } from './noteWork';
import { paymentService } from './paymentService';
import type { SendStage } from './pipeline';
import { spendableSompi } from './statusAmounts';

const MAINTENANCE_MIN_NOTES = MAX_INPUTS_PER_TX + 10;
const MAINTENANCE_INTERVAL_MS = 60_000;
const MAINTENANCE_GAP_MS = 900_000;
const MAINTENANCE_BACKOFF_MAX_MS = 14_400_000;
const ENABLED = 'maintenance_enabled';
const LAST_RUN = 'maintenance_last_run_';

export function maintenanceEnabled(): boolean {
  return getStored(ENABLED) !== 'off';
}

export function setMaintenanceEnabled(on: boolean): void {
  if (on) removeStored(ENABLED);
  else setStored(ENABLED, 'off');
}

export interface MaintenanceFacts {
  status: WalletStatus | undefined;
  /** The user merges or pays. */
  busy: boolean;
  enabled: boolean;
  /** Times in milliseconds. */
  lastRunAt: number | undefined;
  consecutiveFailures: number;
  lastFailureAt: number | undefined;
  now: number;
}

export type MaintenanceDecision =
  | { run: true }
  | {
      run: false;
      because: 'disabled' | 'busy' | 'not-synced' | 'not-spend-ready' | 'few-notes' | 'too-soon' | 'backing-off' | 'nothing-spendable';
    };

export function shouldRunMaintenance(facts: MaintenanceFacts): MaintenanceDecision {
  const { status, busy, enabled, lastRunAt = 0, consecutiveFailures, lastFailureAt = 0, now } = facts;
  const no = (because: (MaintenanceDecision & { run: false })['because']) => ({ run: false, because }) as const;
  if (!enabled) return no('disabled');
  if (busy) return no('busy');
  if (!status?.synced) return no('not-synced');
  if (status.spend_ready === false) return no('not-spend-ready');
  if ((status.note_count ?? 0) <= MAINTENANCE_MIN_NOTES) return no('few-notes');
  if (ageMs(lastRunAt, now) < MAINTENANCE_GAP_MS) return no('too-soon');
  if (ageMs(lastFailureAt, now) < backOffMs(consecutiveFailures)) return no('backing-off');
  return spendableSompi(status) > BigInt(FULL_TX_FEE_SOMPI) ? { run: true } : no('nothing-spendable');
}

function backOffMs(failures: number): number {
  return failures === 0 ? 0 : Math.min(MAINTENANCE_GAP_MS * 2 ** (failures - 1), MAINTENANCE_BACKOFF_MAX_MS);
}

export interface MaintenanceOptions {
  status: WalletStatus | undefined;
  /** Of the wallet that the status is about. */
  token: string;
  network: Network;
  busy: boolean;
  /** The wallet's key on this device. */
  getSeed: () => Promise<string>;
  onMerged: () => void;
}

/** For the wallet's screen, once. */
export function useNoteMaintenance(options: MaintenanceOptions): void {
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });
  useEffect(() => {
    const left = new AbortController();
    void maintainNotes(() => latest.current, left.signal);
    return () => left.abort();
  }, []);
}

async function maintainNotes(options: () => MaintenanceOptions, left: AbortSignal): Promise<void> {
  let failures = { token: '', count: 0, at: 0 };

  const isDue = () => {
    const { status, token, busy } = options();
    const { count, at } = failures.token === token ? failures : { count: 0, at: 0 };
    const facts = {
      status,
      busy,
      enabled: maintenanceEnabled() && !embeddedChosen() && !browserWallet()?.isOn(),
      lastRunAt: Number(getStored(walletKey(LAST_RUN, token))),
      consecutiveFailures: count,
      lastFailureAt: at,
      now: clock.now(),
    };
    return !left.aborted && Boolean(status?.address) && shouldRunMaintenance(facts).run;
  };

  /** Another wallet may be chosen meanwhile: all this belongs to the one it began with. */
  const merge = async ({ status, token, network, getSeed }: MaintenanceOptions) => {
    const { address, note_count: notes = 0 } = status!;
    const change = { seed: await getSeed(), network, address: address!, spendableSompi: spendableSompi(status), notes };
    // Before it leaves: its answer may be lost, or the screen left, and the next one would take half of what remains.
    const onStage = (stage: SendStage) => stage === 'broadcasting' && setStored(walletKey(LAST_RUN, token), String(clock.now()));
    await consolidateNotes(change, { service: paymentService(token), maxRounds: 1, leaveHalf: true, onStage });
    failures = { token, count: 0, at: 0 };
    if (!left.aborted && options().token === token) options().onMerged();
  };

  const tick = async () => {
    const { token } = options();
    if (!isDue()) return;
    try {
      // Another tab may have merged meanwhile: twice, and nothing is left to pay with until it has settled.
      await runMaintenancePass(token, async () => {
        const now = options();
        if (now.token === token && isDue()) await merge(now);
      });
    } catch {
      // Tried again later, and the more often it fails, the later.
      failures = { token, count: failures.token === token ? failures.count + 1 : 1, at: clock.now() };
    }
  };

  await clock.sleep(MAINTENANCE_INTERVAL_MS, left);
  await every(MAINTENANCE_INTERVAL_MS, tick, left);
}
