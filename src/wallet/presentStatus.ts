// What the balance card says about the state of the wallet: facts in, words out.
import '../i18n/en/status';
import { formatFigure } from '../i18n/language';
import { t } from '../i18n/translate';
import { formatStatusDuration } from './durations';

export interface StatusFacts {
  online: boolean;
  /** The service is still opening the wallet. */
  loading: boolean;
  loadingReason?: string | null | undefined;
  downloadPct?: number | null | undefined;
  synced: boolean;
  /** Left out: as synced. */
  spendReady?: boolean | undefined;
  network?: string | undefined;
  scannedBlocks: number;
  chainLen: number;
  /** Where the scan began. */
  scanFrom?: number | undefined;
  etaSeconds?: number | undefined;
  /** A final balance of an earlier visit is known. */
  haveConfirmedBalance: boolean;
  /** Left out while nobody knows. */
  nodeConnected?: boolean | undefined;
  blocksBehind?: number | undefined;
  /** The wallet runs in this browser. */
  browserMode: boolean;
  /** This device cannot pay from the wallet, so it does not get ready to. */
  viewOnly?: boolean;
  /** The service is getting ready to pay. */
  warming: boolean;
  warmingSeconds?: number | undefined;
  warmingPct?: number | undefined;
  warmingEtaSeconds?: number | undefined;
}

export interface StatusPresentation {
  phase: 'offline' | 'opening' | 'catching-up' | 'setting-up' | 'almost-ready' | 'ready';
  label: string;
  detail: string;
  /** Whole percent. */
  pct?: number;
  /** With one decimal and a "%". */
  pctFine?: string;
  progress?: { scanned: number; total: number };
  eta?: string;
  tone: 'busy' | 'ok';
  /** The balance shown is the final one. */
  balanceIsFinal: boolean;
  canSpend: boolean;
}

export const NEAR_TIP_BLOCKS = 2_000;
export const LOADING_REASONS = ['node_slow', 'node_behind', 'node_history_short', 'node_unverifiable', 'checkpoint_io'] as const;

/** Coins of the test network are never spent. */
export function canSpendNow(facts: Pick<StatusFacts, 'online' | 'network' | 'spendReady' | 'synced'>): boolean {
  const { online, network = 'mainnet', spendReady, synced } = facts;
  return online && network === 'mainnet' && (spendReady ?? synced);
}

/** The share of the chain that has been read, from 0 to 1. */
export function scanFraction(scanned: number, total: number, from = 0): number | undefined {
  if (!(total > 0) || !(scanned >= 0)) return undefined;
  const base = from > 0 && from < total ? from : 0;
  return Math.min(1, Math.max(0, (scanned - base) / (total - base)));
}

/** Some errors of the wallet service only say what it is doing ("reading blocks…"), and are no errors to show. */
export function looksLikeProgress(error: string): boolean {
  const text = error.trim();
  return /[.…]$/.test(text) && !/\p{Lu}/u.test(text) && text.length < 40;
}

export function presentStatus(facts: StatusFacts): StatusPresentation {
  const { online, synced, loading, scannedBlocks, nodeConnected, haveConfirmedBalance, browserMode } = facts;
  const canSpend = canSpendNow(facts);
  const busy = { tone: 'busy', balanceIsFinal: false, canSpend } as const;
  const offline = { phase: 'offline', label: t('status.offlineLabel'), detail: t('status.offlineDetail'), ...busy } as const;

  if (!online) return offline;
  if ((loading || !synced) && scannedBlocks === 0) {
    return { phase: 'opening', label: t('status.openingLabel'), detail: loadingDetail(facts, 'status.openingDetail'), ...busy };
  }
  if (nodeConnected === false) return { ...offline, ...scanNumbers(facts) };
  if (!synced && canSpend) {
    return { phase: 'catching-up', label: t('status.readyToPayLabel'), detail: behindDetail(facts), ...busy, ...scanNumbers(facts) };
  }
  if (!synced && haveConfirmedBalance) {
    const detail = loadingDetail(facts, 'status.catchingUpDetail');
    return { phase: 'catching-up', label: t('status.catchingUpLabel'), detail, ...busy, ...scanNumbers(facts) };
  }
  if (!synced) {
    const detail = loadingDetail(facts, 'status.settingUpDetail');
    return { phase: 'setting-up', label: t('status.settingUpLabel'), detail, ...busy, ...scanNumbers(facts) };
  }
  if (!canSpend && browserMode) {
    const texts = { label: t('status.browserReadyLabel'), detail: t('status.browserReadyDetail') };
    return { phase: 'ready', ...texts, tone: 'ok', balanceIsFinal: true, canSpend };
  }
  if (facts.viewOnly) {
    const texts = { label: t('status.browserReadyLabel'), detail: t('status.readyDetail') };
    return { phase: 'ready', ...texts, tone: 'ok', balanceIsFinal: true, canSpend };
  }
  const almost = { phase: 'almost-ready', tone: 'busy', balanceIsFinal: true, canSpend } as const;
  if (!canSpend) return { ...almost, label: t('status.finishingLabel'), detail: t('status.finishingDetail') };
  if (facts.warming) return { ...almost, ...presentWarming(facts) };
  const ready = { label: t('status.readyLabel'), detail: t('status.readyDetail') };
  return { phase: 'ready', ...ready, tone: 'ok', balanceIsFinal: scannedBlocks > 0, canSpend };
}

type Numbers = Pick<StatusPresentation, 'pct' | 'pctFine' | 'progress' | 'eta'>;

function scanNumbers({ scannedBlocks, chainLen, scanFrom, etaSeconds, haveConfirmedBalance }: StatusFacts): Numbers {
  const isNearTip = haveConfirmedBalance && chainLen > 0 && chainLen - scannedBlocks < NEAR_TIP_BLOCKS;
  const fraction = isNearTip ? undefined : scanFraction(scannedBlocks, chainLen, scanFrom);
  return {
    ...(fraction !== undefined && { pct: Math.round(fraction * 100), pctFine: finePercent(fraction, scannedBlocks < chainLen) }),
    ...(chainLen > 0 && { progress: { scanned: scannedBlocks, total: chainLen } }),
    ...(etaSeconds !== undefined && { eta: t('status.etaLeft', { duration: formatStatusDuration(etaSeconds) }) }),
  };
}

/** Never 100 while something is left. */
function finePercent(fraction: number, isUnfinished: boolean): string {
  const percent = Math.floor(fraction * 1_000) / 10;
  return `${(isUnfinished ? Math.min(99.9, percent) : 100).toFixed(1)}%`;
}

type Fallback = 'status.openingDetail' | 'status.catchingUpDetail' | 'status.settingUpDetail';

function loadingDetail({ downloadPct, loading, loadingReason }: StatusFacts, fallback: Fallback): string {
  if (typeof downloadPct === 'number') return t('status.downloadingChain', { pct: downloadPct });
  const reason = LOADING_REASONS.find((one) => one === loadingReason);
  return loading && reason ? t(`status.loadingReason.${reason}`) : t(fallback);
}

function behindDetail({ blocksBehind = 0 }: StatusFacts): string {
  if (!(blocksBehind > 0)) return t('status.behindDetailBare');
  const n = formatFigure(blocksBehind);
  return t('status.behindDetail', { count: blocksBehind, n });
}

function presentWarming(facts: StatusFacts): Pick<StatusPresentation, 'label' | 'detail'> & Numbers {
  const { warmingSeconds = 0, warmingPct, warmingEtaSeconds = 0 } = facts;
  const waited = warmingSeconds >= 5 ? formatStatusDuration(warmingSeconds) : '';
  if (warmingPct === undefined) {
    const detail = waited ? t('status.warmingDetailWaited', { waited }) : t('status.warmingDetail');
    return { label: t('status.almostReadyLabel'), detail };
  }
  const pct = warmingPct.toFixed(1);
  return {
    label: t('status.preparingToPayLabel'),
    detail: waited ? t('status.warmingCountedDetailWaited', { pct, waited }) : t('status.warmingCountedDetail', { pct }),
    pct: Math.min(100, Math.max(0, Math.floor(warmingPct))),
    pctFine: `${pct}%`,
    ...(warmingEtaSeconds > 0 && { eta: formatStatusDuration(warmingEtaSeconds) }),
  };
}
