// Keeps the picture of the active wallet current while its screen is open: asks the wallet service every second, and
// judges how many failures mean that it is gone.
import { chainSourceSwitching } from '../connection/chainSwitch';
import { requestCheckpoint, walletdApi } from '../connection/endpoints';
import type { WalletStatus } from '../connection/serviceRecords';
import { cachedStatus, cacheStatus } from '../connection/statusCache';
import { abortWalletdRequests } from '../connection/transport';
import { isLocalWalletd, setWalletdBase, walletdBase } from '../connection/walletdBase';
import { messageOf, WalletdUnauthorizedError } from '../connection/walletdErrors';
import { listWallets } from '../connection/walletRegistry';
import { activeWalletToken, ensureWalletToken } from '../connection/walletTokens';
import { earliestBirthday } from '../custody/birthdays';
import { findSeedForAddress, getDeviceSeed, seedMatchesAddress } from '../custody/deviceSeeds';
import { fvkHex } from '../custody/signer';
import { ageMs, clock, every } from '../platform/clock';
import { isDesktop } from '../platform/platformKind';
import { addScanSample, notePollFailure, recordSyncProgress } from '../platform/syncRate';
import { embeddedChosen, engineBusy, ensureEmbedded } from '../stores/phoneService';
import { loadViewKey } from '../stores/watchOnly';
import { StatusChores, type TellReceived } from './statusChores';
import { judgeStatus, MOST_REWATCHES, NEW_MEMORY, pollBackedOff, sameStatus, toleranceOf, type WalletFacts } from './statusRules';

export const POLL_MS = 1_000;
export const HIDDEN_POLL_MS = 30_000;
const STALLED_FAILURES = 3;

/** What the wallet's screen goes by. */
export interface WalletView {
  status: WalletStatus | undefined;
  /** Undefined until anybody knows. */
  reachable: boolean | undefined;
  /** Why the service counts as gone. */
  failure: string | undefined;
  tokenRejected: boolean;
  /** Some failures in a row, not enough yet to give up. */
  stalled: boolean;
  /** The service has lost the wallet, and this device can't register it again by itself. */
  recover: boolean;
}

export class StatusLoop {
  #view: WalletView = firstView();
  readonly #listeners = new Set<() => void>();
  readonly #chores: StatusChores;
  #memory = NEW_MEMORY;
  #failures = 0;
  /** The question that is out. */
  #asking: object | undefined;
  #askedAt: number | undefined;
  #hiddenAskAt = 0;
  #isRestarting = false;
  /** The user starts over rather than recover. */
  #startsOver = false;

  constructor(tellReceived: TellReceived) {
    this.#chores = new StatusChores(tellReceived);
  }

  readonly view = () => this.#view;

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  start(signal: AbortSignal): void {
    window.addEventListener('online', this.#online, { signal });
    window.addEventListener('focus', this.#wake, { signal });
    document.addEventListener('visibilitychange', () => (document.hidden ? this.#hide() : this.#wake()), { signal });
    if (embeddedChosen()) void this.#restartEngine().then(this.poll);
    void every(POLL_MS, () => void this.poll(), signal);
  }

  /** Closes the recovery screen for good, or until the wallet is back. */
  startOver(): void {
    this.#startsOver = true;
    this.#show({ recover: false });
  }

  readonly poll = async (): Promise<void> => {
    const now = clock.now();
    const isHidden = document.hidden;
    if (this.#asking || (isHidden && ageMs(this.#hiddenAskAt, now) < HIDDEN_POLL_MS)) return;
    if (isHidden) this.#hiddenAskAt = now;
    if (pollBackedOff(this.#failures, this.#askedAt, now)) return;
    this.#askedAt = now;

    const asking = (this.#asking = {});
    const walletToken = ensureWalletToken();
    const outcome = await walletdApi.status(walletToken).then(
      (answer) => ({ answer }),
      (error: unknown) => ({ error }),
    );
    if (this.#asking !== asking) return; // asked again meanwhile
    this.#asking = undefined;
    if (activeWalletToken() !== walletToken) return; // another wallet was chosen meanwhile
    if ('answer' in outcome) this.#take(outcome.answer, walletToken, isHidden);
    else this.#fail(outcome.error);
  };

  #take(answer: WalletStatus, walletToken: string, isHidden: boolean): void {
    const { scanned_blocks = 0, daa_score = 0, chain_len = 0 } = answer;
    if (answer.has_wallet && !answer.loading) addScanSample(scanned_blocks, Math.max(daa_score, chain_len), walletdBase());
    recordSyncProgress(answer);

    const { status } = this.#view;
    const facts = answer.has_wallet ? NO_FACTS : factsOf(walletToken);
    const { memory, shown, rewatch, recover } = judgeStatus(answer, status, this.#memory, facts, clock.now());
    this.#memory = memory;
    if (rewatch) void this.#watchAgain(walletToken, facts.address);
    if (answer.has_wallet) this.#startsOver = false;
    cacheStatus(answer);
    this.#failures = 0;
    this.#show({
      status: status && sameStatus(status, shown) ? status : shown,
      reachable: true,
      failure: undefined,
      tokenRejected: false,
      stalled: false,
      recover: !answer.has_wallet && !this.#startsOver && (recover || this.#view.recover),
    });
    this.#chores.do(answer, walletToken, isHidden);
  }

  #fail(error: unknown): void {
    notePollFailure(kindOf(error));
    if (document.hidden) return;
    this.#failures += 1;
    const isPhone = embeddedChosen();
    const isLenient = engineBusy() || chainSourceSwitching();
    const isRestarting = isPhone && this.#isRestarting;
    if (isPhone && !isLenient && !isRestarting && this.#failures === STALLED_FAILURES) void this.#restartEngine();

    const unauthorized = error instanceof WalletdUnauthorizedError;
    const tolerance = toleranceOf({ timedOut: hasFlag(error, 'timedOut'), unauthorized, isLenient, isRestarting });
    const isGone = this.#failures >= tolerance;
    this.#show({
      stalled: this.#view.stalled || (this.#failures >= STALLED_FAILURES && !isLenient && !isRestarting),
      ...(isGone && { reachable: false, failure: messageOf(error), tokenRejected: unauthorized }),
    });
  }

  /** The service has forgotten the wallet: tells it the viewing key again. */
  async #watchAgain(walletToken: string, address: string | undefined): Promise<void> {
    try {
      const viewKey = await viewKeyFor(walletToken, address);
      if (viewKey) await walletdApi.watch(viewKey, earliestBirthday(address), walletToken);
      else this.#memory = { ...this.#memory, rewatches: MOST_REWATCHES, gaveUp: true };
    } catch {
      // Tried again when the wallet is still missing after a while.
    } finally {
      this.#memory = { ...this.#memory, isRewatching: false };
    }
  }

  /** The phone's own wallet service may have been ended by the system. */
  async #restartEngine(): Promise<void> {
    this.#isRestarting = true;
    try {
      setWalletdBase(await ensureEmbedded());
    } catch {
      // The polls show whether the service is there.
    } finally {
      this.#isRestarting = false;
    }
  }

  readonly #online = () => {
    abortWalletdRequests();
    this.#asking = undefined;
    this.#failures = 0;
    void this.poll();
  };

  readonly #wake = async () => {
    if (document.hidden) return;
    this.#failures = 0;
    if (embeddedChosen()) await this.#restartEngine();
    await this.poll();
  };

  #hide(): void {
    if (embeddedChosen()) void requestCheckpoint();
  }

  /** An idle wallet gives no new view, so nothing is drawn again. */
  #show(changes: Partial<WalletView>): void {
    const next = { ...this.#view, ...changes };
    const names = Object.keys(next) as (keyof WalletView)[];
    if (names.every((name) => next[name] === this.#view[name])) return;
    this.#view = next;
    for (const listener of this.#listeners) listener();
  }
}

function firstView(): WalletView {
  const status = cachedStatus();
  const reachable = status ? true : undefined;
  return { status, reachable, failure: undefined, tokenRejected: false, stalled: false, recover: false };
}

const NO_FACTS: WalletFacts = { hasSeed: false, isLocalService: false };

function factsOf(walletToken: string): WalletFacts {
  return {
    address: cachedStatus()?.address ?? (listWallets().find(({ token }) => token === walletToken)?.address || undefined),
    hasSeed: getDeviceSeed() !== '',
    isLocalService: embeddedChosen() || (isDesktop() && isLocalWalletd()),
  };
}

async function viewKeyFor(walletToken: string, address: string | undefined): Promise<string> {
  const own = getDeviceSeed();
  if (!address) return own && fvkHex(own);
  const seed = own && (await seedMatchesAddress(own, address)) ? own : await findSeedForAddress(address);
  return seed ? fvkHex(seed) : loadViewKey(walletToken);
}

const hasFlag = (error: unknown, name: string) => error instanceof Error && (error as Error & Record<string, unknown>)[name] === true;

/** For the log. */
function kindOf(error: unknown): string {
  if (hasFlag(error, 'timedOut')) return 'timeout';
  if (hasFlag(error, 'unreachable')) return 'unreachable';
  if (error instanceof WalletdUnauthorizedError) return 'unauthorized';
  const { httpStatus, name = 'error' } = error as { httpStatus?: number; name?: string };
  return httpStatus === undefined ? name : `http_${httpStatus}`;
}
