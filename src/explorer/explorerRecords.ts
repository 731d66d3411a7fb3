// What the explorer answers, as far as its pages read it. Each record is read field by field, from an answer and from the
// stored copy alike: what is odd counts as missing, so that no answer can break a page. Nor can one fill the storage that
// the wallet's keys share: no list and no text is kept beyond what a page can use.
import { fieldsOf, listOf } from '../platform/storedValue';

const MOST_BINS = 300;
const MOST_BLOCKS = 100;
const MOST_NODES = 1_000;
const MOST_COUNTRIES = 250;
/** A hash has 64 characters. */
const LONGEST_TEXT = 100;
/** No figure of a network comes near it; its digits would push the page apart. */
const HUGE = 1e24;

/** A number, or one written as decimal text. */
export type Figure = number | string;

export interface BlockDagInfo {
  virtualDaaScore: Figure | undefined;
  difficulty: number | undefined;
}

export interface NetworkInfo {
  connectedPeers: number | undefined;
}

export interface ExplorerNode {
  id: string;
  /** In degrees. */
  lat: number | undefined;
  lon: number | undefined;
  /** The one that these answers come from. */
  self: boolean;
  /** Two letters. */
  country: string;
  countryName: string;
}

export interface ExplorerCountry {
  code: string;
  name: string;
  count: number;
  lat: number | undefined;
  lon: number | undefined;
}

export interface NodesInfo {
  nodes: readonly ExplorerNode[];
  countries: readonly ExplorerCountry[];
  totals: { nodes: number; countries: number };
}

export interface ShieldedInfo {
  noteCount: number | undefined;
  nullifierCount: number | undefined;
  /** Empty while the tree is being built. */
  anchor: string;
  /** In whole coins. */
  emissionPerBlock: Figure | undefined;
}

export interface HalvingInfo {
  nextHalvingDate: string;
}

export interface CoinSupplyInfo {
  /** In sompi. */
  circulatingSupply: Figure | undefined;
}

export interface PulseInfo {
  /** Blocks a second. */
  bps15m: number | undefined;
  /** Hashes a second, the oldest first. */
  workHashrateBins: readonly number[];
}

export interface RecentBlock {
  block_hash: string;
  blueScore: Figure | undefined;
  txCount: number | undefined;
  /** In seconds or milliseconds. */
  timestamp: Figure | undefined;
}

export interface ExplorerBlock {
  blueScore: Figure | undefined;
  daaScore: Figure | undefined;
  timestamp: Figure | undefined;
  nonce: Figure | undefined;
  /** The coinbase comes first. */
  transactionIds: readonly string[];
  isChainBlock: boolean;
  difficulty: number | undefined;
  selectedParentHash: string;
}

export interface ExplorerTransaction {
  is_accepted: boolean;
  confirmations: Figure | undefined;
  accepting_block_blue_score: Figure | undefined;
  mass: Figure | undefined;
  /** Empty until it is accepted. */
  accepting_block_hash: string;
  block_time: Figure | undefined;
}

/** Reads a record; undefined of what is none. */
type Reader<Value> = (answer: unknown) => Value | undefined;

const record =
  <Value>(read: (fields: Readonly<Record<string, unknown>>) => Value): Reader<Value> =>
  (answer) =>
    typeof answer === 'object' && answer !== null && !Array.isArray(answer) ? read(fieldsOf(answer)) : undefined;

export const readBlockDag = record<BlockDagInfo>(({ virtualDaaScore, difficulty }) => ({
  virtualDaaScore: figure(virtualDaaScore),
  difficulty: number(difficulty),
}));

export const readNetwork = record<NetworkInfo>(({ connectedPeers }) => ({ connectedPeers: number(connectedPeers) }));

export const readNodes = record<NodesInfo>((answer) => {
  const nodes = listOf(answer['nodes'])
    .slice(0, MOST_NODES)
    .map(fieldsOf)
    .map(({ id, lat, lon, self, country, countryName }) => {
      return { id: text(id), ...place(lat, lon), self: self === true, country: text(country), countryName: text(countryName) };
    })
    .filter(({ id }) => id);
  const countries = listOf(answer['countries'])
    .slice(0, MOST_COUNTRIES)
    .map(fieldsOf)
    .map(({ code, name, count, lat, lon }) => ({ code: text(code), name: text(name), count: number(count) ?? 0, ...place(lat, lon) }))
    .filter(({ code, name }) => code || name);
  const totals = fieldsOf(answer['totals']);
  return {
    nodes,
    countries,
    totals: { nodes: number(totals['nodes']) ?? nodes.length, countries: number(totals['countries']) ?? countries.length },
  };
});

export const readShielded = record<ShieldedInfo>(({ noteCount, nullifierCount, anchor, emissionPerBlock }) => ({
  noteCount: number(noteCount),
  nullifierCount: number(nullifierCount),
  anchor: text(anchor),
  emissionPerBlock: shown(emissionPerBlock),
}));

export const readHalving = record<HalvingInfo>(({ nextHalvingDate }) => ({ nextHalvingDate: text(nextHalvingDate) }));

export const readCoinSupply = record<CoinSupplyInfo>(({ circulatingSupply }) => ({ circulatingSupply: figure(circulatingSupply) }));

export const readPulse = record<PulseInfo>(({ bps15m, workHashrateBins }) => ({
  bps15m: number(bps15m),
  workHashrateBins: listOf(workHashrateBins)
    .slice(-MOST_BINS)
    .filter((rate): rate is number => number(rate) !== undefined),
}));

export function readRecentBlocks(answer: unknown): readonly RecentBlock[] | undefined {
  if (!Array.isArray(answer)) return undefined;
  return answer
    .slice(0, MOST_BLOCKS)
    .map(fieldsOf)
    .map(({ block_hash, blueScore, txCount, timestamp }) => {
      return { block_hash: text(block_hash), blueScore: figure(blueScore), txCount: number(txCount), timestamp: figure(timestamp) };
    })
    .filter(({ block_hash }) => block_hash);
}

export const readBlock = record<ExplorerBlock | undefined>((answer) => {
  const { blueScore, daaScore, timestamp, nonce } = fieldsOf(answer['header']);
  const { transactionIds, isChainBlock, difficulty, selectedParentHash } = fieldsOf(answer['verboseData']);
  if (!Array.isArray(transactionIds)) return undefined;
  return {
    blueScore: figure(blueScore),
    daaScore: figure(daaScore),
    timestamp: shown(timestamp),
    nonce: shown(nonce),
    transactionIds: transactionIds.map(text).filter(Boolean),
    isChainBlock: isChainBlock === true,
    difficulty: number(difficulty),
    selectedParentHash: text(selectedParentHash),
  };
});

export const readTransaction = record<ExplorerTransaction>((answer) => ({
  is_accepted: answer['is_accepted'] === true,
  confirmations: figure(answer['confirmations']),
  accepting_block_blue_score: figure(answer['accepting_block_blue_score']),
  mass: figure(answer['mass']),
  accepting_block_hash: text(answer['accepting_block_hash']),
  block_time: shown(answer['block_time']),
}));

const text = (value: unknown): string => (typeof value === 'string' && value.length <= LONGEST_TEXT ? value : '');

const number = (value: unknown): number | undefined => (typeof value === 'number' && Math.abs(value) < HUGE ? value : undefined);

const figure = (value: unknown): Figure | undefined =>
  /^-?\d{1,24}(?:\.\d+)?$/.test(text(value)) ? text(value) : number(value);

/** Shown as it came. */
const shown = (value: unknown): Figure | undefined => text(value) || number(value);

/** A point on the globe needs both. */
function place(lat: unknown, lon: unknown): { lat: number | undefined; lon: number | undefined } {
  const isPlace = Math.abs(number(lat) ?? Infinity) <= 90 && Math.abs(number(lon) ?? Infinity) <= 360;
  return isPlace ? { lat: lat as number, lon: lon as number } : { lat: undefined, lon: undefined };
}
