// The network's figures: asked for while the page is seen, and kept for the next visit and for when nobody answers.
import '../i18n/en/pages';
import type { MessageKey } from '../i18n/translate';
import { ageMs, clock, every } from '../platform/clock';
import { networkPrivacyMode } from '../platform/privacyMode';
import { fieldsOf, storedValue } from '../platform/storedValue';
import { explorerApi } from './explorerApi';
import {
  type BlockDagInfo,
  type CoinSupplyInfo,
  type HalvingInfo,
  type NetworkInfo,
  type NodesInfo,
  type PulseInfo,
  type RecentBlock,
  readBlockDag,
  readCoinSupply,
  readHalving,
  readNetwork,
  readNodes,
  readPulse,
  readRecentBlocks,
  readShielded,
  type ShieldedInfo,
} from './explorerRecords';

interface Figures {
  dag: BlockDagInfo | undefined;
  network: NetworkInfo | undefined;
  shielded: ShieldedInfo | undefined;
  halving: HalvingInfo | undefined;
  supply: CoinSupplyInfo | undefined;
  pulse: PulseInfo | undefined;
  blocks: readonly RecentBlock[] | undefined;
  nodes: NodesInfo | undefined;
}

export interface DashboardSnapshot extends Figures {
  /** When the last answer came. */
  savedAt: number;
}

export interface DashboardState {
  snapshot: DashboardSnapshot | undefined;
  /** Says why there is nothing newer. */
  error: MessageKey | undefined;
  /** A request takes long enough to be mentioned. */
  updating: boolean;
  now: number;
}

const REFRESH_MS = 15_000;
const BLOCKS_MS = 2_000;
const CLOCK_MS = 5_000;
const STALE_MS = 30_000;
/** Shorter ones would only flicker. */
const NOTICEABLE_MS = 500;

const kept = storedValue<DashboardSnapshot | undefined>({ key: 'vesh_explorer_dashboard_v2', read: readSnapshot });

export const firstState = (): DashboardState => {
  const snapshot = kept.get();
  return { snapshot, error: undefined, updating: snapshot === undefined, now: clock.now() };
};

export const isStale = ({ snapshot, now }: DashboardState) => snapshot !== undefined && ageMs(snapshot.savedAt, now) > STALE_MS;

/** Keeps them fresh until the signal aborts. */
export function followNetwork(first: DashboardState, show: (state: DashboardState) => void, signal: AbortSignal): void {
  let state = first;
  const change = (part: Partial<DashboardState>) => {
    state = { ...state, ...part, now: clock.now() };
    if (!signal.aborted) show(state);
  };

  async function refreshDashboard(): Promise<void> {
    const answered = new AbortController();
    void clock.sleep(NOTICEABLE_MS, answered.signal).then(() => answered.signal.aborted || change({ updating: true }));
    const figures = await askAll();
    answered.abort();
    if (signal.aborted) return;
    const { snapshot } = state;
    if (!figures) {
      change({ updating: false, error: reasonFor(snapshot) });
      return;
    }
    const next = { ...withOlder(figures, snapshot), savedAt: clock.now() };
    kept.set(next);
    change({ updating: false, error: undefined, snapshot: next });
  }

  async function refreshLatestBlocks(): Promise<void> {
    const blocks = await nullOnFailure(explorerApi.recentBlocks());
    if (blocks && state.snapshot) change({ snapshot: { ...state.snapshot, blocks, savedAt: clock.now() } });
  }

  const refresh = once(refreshDashboard);
  const whileSeen = (work: () => Promise<void>) => () => (document.hidden ? undefined : work());
  void refresh().then(() => clock.sleep(REFRESH_MS, signal)).then(() => every(REFRESH_MS, whileSeen(refresh), signal));
  void clock.sleep(BLOCKS_MS, signal).then(() => every(BLOCKS_MS, whileSeen(refreshLatestBlocks), signal));
  void clock.sleep(CLOCK_MS, signal).then(() => every(CLOCK_MS, () => change({}), signal));
  const comeBack = () => void whileSeen(refresh)();
  document.addEventListener('visibilitychange', comeBack);
  signal.addEventListener('abort', () => document.removeEventListener('visibilitychange', comeBack));
}

/** Whoever asks while it works waits for the same end. */
function once(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  return () => (running ??= work().finally(() => (running = undefined)));
}

/** Undefined when nobody answered. The map alone counts for nothing. */
async function askAll(): Promise<Figures | undefined> {
  const [dag, network, shielded, halving, supply, pulse, blocks, nodes] = await Promise.all([
    nullOnFailure(explorerApi.blockdag()),
    nullOnFailure(explorerApi.network()),
    nullOnFailure(explorerApi.shieldedPool()),
    nullOnFailure(explorerApi.halving()),
    nullOnFailure(explorerApi.coinSupply()),
    nullOnFailure(explorerApi.pulse('1h')),
    nullOnFailure(explorerApi.recentBlocks()),
    nullOnFailure(explorerApi.nodes()),
  ]);
  const isAnswered = [dag, network, shielded, halving, supply, pulse, blocks].some((one) => one !== undefined);
  return isAnswered ? { dag, network, shielded, halving, supply, pulse, blocks, nodes } : undefined;
}

/** One figure that is missing takes none of the others with it. */
const nullOnFailure = <Answer>(request: Promise<Answer>) => request.catch(() => undefined);

function withOlder(figures: Figures, older: Figures | undefined): Figures {
  return {
    dag: figures.dag ?? older?.dag,
    network: figures.network ?? older?.network,
    shielded: figures.shielded ?? older?.shielded,
    halving: figures.halving ?? older?.halving,
    supply: figures.supply ?? older?.supply,
    pulse: figures.pulse ?? older?.pulse,
    blocks: figures.blocks ?? older?.blocks,
    nodes: figures.nodes ?? older?.nodes,
  };
}

function reasonFor(snapshot: DashboardSnapshot | undefined): MessageKey {
  if (networkPrivacyMode() === 'tor-only') return 'dashboardView.unavailableOverTor';
  return snapshot ? 'dashboardView.liveUnavailable' : 'dashboardView.notResponding';
}

/** What is stored is trusted no more than an answer. */
function readSnapshot(stored: unknown): DashboardSnapshot | undefined {
  const { dag, network, shielded, halving, supply, pulse, blocks, nodes, savedAt } = fieldsOf(stored);
  const figures: Figures = {
    dag: readBlockDag(dag),
    network: readNetwork(network),
    shielded: readShielded(shielded),
    halving: readHalving(halving),
    supply: readCoinSupply(supply),
    pulse: readPulse(pulse),
    blocks: readRecentBlocks(blocks),
    nodes: readNodes(nodes),
  };
  return figures.dag && figures.blocks ? { ...figures, savedAt: Number(savedAt) || 0 } : undefined;
}
