// The wallet service may first have to get ready before it can prepare a payment, or finish earlier work. These wait
// for it, and tell how far it is.
import type { WalletStatus } from '../connection/serviceRecords';
import { reasonOf, WalletdError } from '../connection/walletdErrors';
import '../i18n/en/app-send';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';

export interface WarmingProgress {
  pct: number;
  etaSecs?: number | undefined;
  /** Leaves done: as long as they grow, it is alive. */
  done?: number | undefined;
}

export interface WarmingReports {
  onWarming?: (progress: WarmingProgress) => void;
  onWarmDone?: () => void;
  /** Told of earlier work that the service finishes first. Without it nothing waits for that. */
  onWait?: (note: string, seconds: number) => void;
}

export const WARMING_POLL_MS = 2_000;
/** No leaf more in this time: it is stuck. */
export const WARMING_STALL_MS = 600_000;
export const PREVIOUS_WAIT_MS = 120_000;
const MOST_TRIES = 3;

type AskStatus = () => Promise<WalletStatus>;

/** Nothing when the service is not warming, or does not say. */
async function probe(status: AskStatus): Promise<WarmingProgress | undefined> {
  try {
    const { warming_pct: pct, warming_eta_secs: etaSecs, warming_done_leaves: done } = await status();
    return typeof pct === 'number' ? { pct, etaSecs, done } : undefined;
  } catch {
    return undefined;
  }
}

/** True once the service is ready; false when it is stuck. */
export async function waitWhileWarming(status: AskStatus, onWarming: WarmingReports['onWarming']): Promise<boolean> {
  let lastDone: number | undefined;
  let aliveAt = clock.pageNow();
  for (let progress = await probe(status); progress; progress = await probe(status)) {
    onWarming?.(progress);
    if (progress.done !== lastDone) {
      lastDone = progress.done;
      aliveAt = clock.pageNow();
    } else if (clock.pageNow() - aliveAt >= WARMING_STALL_MS) {
      return false;
    }
    await clock.sleep(WARMING_POLL_MS);
  }
  return true;
}

/** Reports while a call runs, and is silent from the moment it has ended. */
export async function awaitWithWarmingReports<Answer>(
  call: Promise<Answer>,
  status: AskStatus,
  { onWarming, onWarmDone }: WarmingReports,
): Promise<Answer> {
  const ended = new AbortController();
  void (async () => {
    let seen = false;
    for (;;) {
      await clock.sleep(WARMING_POLL_MS, ended.signal);
      if (ended.signal.aborted) return;
      const progress = await probe(status);
      if (ended.signal.aborted) return;
      if (progress) onWarming?.(progress);
      else if (seen) onWarmDone?.();
      seen = progress !== undefined;
    }
  })();
  try {
    return await call;
  } finally {
    ended.abort();
  }
}

/** Runs a call to the wallet service as often as it takes, within limits. */
export async function withWarmingWaits<Answer>(
  call: () => Promise<Answer>,
  status: AskStatus,
  reports: WarmingReports = {},
): Promise<Answer> {
  const warmUp = async () => {
    const isWarm = await waitWhileWarming(status, reports.onWarming);
    reports.onWarmDone?.();
    return isWarm;
  };
  if (await probe(status)) await warmUp();

  let waitingSince: number | undefined;
  for (let tries = 1; ; ) {
    try {
      return await awaitWithWarmingReports(call(), status, reports);
    } catch (error) {
      const earlierWork = reports.onWait && earlierWorkIn(error);
      if (!earlierWork) {
        const mayPass = tries < MOST_TRIES && isPassing(error) && (await probe(status)) !== undefined;
        if (!mayPass || !(await warmUp())) throw error;
        tries += 1;
      } else if (await probe(status)) {
        if (!(await warmUp())) throw error;
        waitingSince = undefined;
      } else {
        waitingSince ??= clock.pageNow();
        const waited = clock.pageNow() - waitingSince;
        if (waited >= PREVIOUS_WAIT_MS) throw error;
        reports.onWait!(earlierWork, Math.round(waited / 1_000));
        await clock.sleep(WARMING_POLL_MS);
      }
    }
  }
}

/** What the service finishes first. */
function earlierWorkIn(error: unknown): string | undefined {
  const reason = reasonOf(error);
  if (reason === 'merging') return t('noncustodial.finishingMerge');
  return reason === 'preparing' ? t('noncustodial.waitingPrevious') : undefined;
}

/** It may be that the service was only warming up. */
function isPassing(error: unknown): boolean {
  return error instanceof WalletdError && (error.timedOut === true || error.reason === 'warming' || error.reason === 'preparing');
}
