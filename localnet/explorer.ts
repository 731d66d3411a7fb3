// The explorer's API: what everybody may know of the chain. Difficulty, hash rates, nonces, the next reduction and the
// nodes on the map are made up, because this chain has none.
import { fromHex, hash, toHex } from '../src/ledger/bytes';
import type { TreeRecord } from '../src/ledger/tree';
import { Refusal, type Routes } from './http';
import { type Node, REWARD_SOMPI, type StoredBlock } from './node';

const RECENT_BLOCKS = 20;
const HOUR_MS = 3_600_000;
const BINS = 30;
const RATE_MS = 900_000;

/** `peers`: how many nodes the map shows. */
export function explorerRoutes(node: Node, peers: { count: number }): Routes {
  const newest = () => node.block(node.tip)!;

  return {
    'GET /info/blockdag': () => ({ virtualDaaScore: String(node.tip), difficulty: difficultyAt(newest().time) }),
    'GET /info/network': () => ({ connectedPeers: Math.max(0, nodesOf(peers.count).length - 1) }),
    'GET /info/nodes': () => nodesInfo(peers.count),
    'GET /info/relay': () => ({}),
    'GET /info/shielded': () => ({
      noteCount: newest().leaves,
      nullifierCount: newest().spends,
      anchor: rootOf(node.record(node.tip)),
      emissionPerBlock: String(REWARD_SOMPI / 100_000_000n),
    }),
    'GET /info/halving': () => ({ nextHalvingDate: `${new Date().getFullYear() + 1}-03-01` }),
    'GET /info/coinsupply': () => ({ circulatingSupply: String(newest().supply) }),
    'GET /info/pulse': ({ query }) => {
      const windowMs = query.get('window') === '1h' ? HOUR_MS : RATE_MS;
      return { bps15m: rate(node, Date.now() - RATE_MS, Date.now()), workHashrateBins: hashRates(node, windowMs) };
    },
    'GET /blocks/recent': () =>
      Array.from({ length: Math.min(RECENT_BLOCKS, node.tip + 1) }, (_, place) => {
        const block = node.block(node.tip - place)!;
        return {
          block_hash: toHex(block.hash),
          blueScore: String(node.tip - place),
          txCount: block.payments.length + 1,
          timestamp: block.time,
        };
      }),
    'GET /blocks/*': ({ rest }) => {
      const daa = node.scoreOf(rest.toLowerCase());
      if (daa === undefined) throw new Refusal(404, 'There is no such block.');
      return blockOf(node.block(daa)!, daa, node.block(daa - 1));
    },
    'GET /transactions/*': ({ rest }) => transactionOf(node, rest.toLowerCase()),
  };
}

function blockOf({ hash: id, time, coinbase, payments }: StoredBlock, daa: number, parent: StoredBlock | undefined) {
  return {
    header: { blueScore: String(daa), daaScore: String(daa), timestamp: time, nonce: String(Number.parseInt(toHex(id).slice(0, 13), 16)) },
    verboseData: {
      transactionIds: [toHex(coinbase), ...payments.map(({ txid }) => txid)],
      isChainBlock: true,
      difficulty: difficultyAt(time),
      selectedParentHash: parent ? toHex(parent.hash) : '',
    },
  };
}

/** A coinbase, too: its id is its commitment. */
function transactionOf(node: Node, txid: string) {
  const place = node.placeOf(txid);
  if (!place && !node.has(txid)) throw new Refusal(404, 'There is no such transaction.');
  return {
    is_accepted: place !== undefined,
    confirmations: place ? node.tip - place.daa + 1 : 0,
    mass: node.payment(txid)?.bytes.length ?? 72, // a coinbase always has as many bytes
    ...(place && {
      accepting_block_blue_score: place.daa,
      accepting_block_hash: place.block,
      block_time: place.time,
    }),
  };
}

/** Of the whole tree. */
const rootOf = ({ leaf, ommers }: TreeRecord) =>
  toHex(ommers.reduce((root, ommer) => hash('tree', fromHex(ommer), root), fromHex(leaf)));

// --- Rates

/** Blocks a second, from one time to another. */
function rate(node: Node, fromMs: number, toMs: number): number {
  return (firstFrom(node, toMs) - firstFrom(node, fromMs)) / ((toMs - fromMs) / 1_000);
}

/** Score of the first block of that time or later. */
function firstFrom(node: Node, timeMs: number): number {
  let [low, high] = [0, node.tip + 1];
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (node.block(middle)!.time < timeMs) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Blocks that somebody has had made at once took no more work than others. */
function hashRates(node: Node, windowMs: number): number[] {
  const binMs = windowMs / BINS;
  const start = Date.now() - windowMs;
  return Array.from({ length: BINS }, (_, bin) => {
    const from = start + bin * binMs;
    return Math.round(Math.min(1, rate(node, from, from + binMs)) * difficultyAt(from) * 2);
  });
}

/** Moves a little, as if miners came and went. */
function difficultyAt(timeMs: number): number {
  const hours = timeMs / HOUR_MS;
  return Math.round(512_000 * (1 + 0.06 * Math.sin(hours * 3) + 0.02 * Math.sin(hours * 41)) * 100) / 100;
}

// --- The map

/** Country, its middle, and a place in it for each node. */
const COUNTRIES: readonly [code: string, name: string, lat: number, lon: number, ...nodes: [lat: number, lon: number][]][] = [
  ['DE', 'Germany', 51.2, 10.4, [52.5, 13.4], [50.1, 8.7], [48.1, 11.6], [53.6, 10]],
  ['US', 'United States', 39.8, -98.6, [40.7, -74], [39, -77.5], [37.4, -122], [32.8, -96.8]],
  ['FI', 'Finland', 63, 26, [60.2, 24.9], [60.5, 25.1]],
  ['NL', 'Netherlands', 52.2, 5.3, [52.4, 4.9], [52.1, 5.1]],
  ['FR', 'France', 46.6, 2.5, [48.9, 2.3]],
  ['GB', 'United Kingdom', 54, -2.5, [51.5, -0.1]],
  ['ES', 'Spain', 40.2, -3.6, [40.4, -3.7]],
  ['CA', 'Canada', 56, -106, [45.5, -73.6]],
  ['BR', 'Brazil', -10, -52, [-23.5, -46.6]],
  ['SG', 'Singapore', 1.35, 103.8, [1.35, 103.8]],
  ['JP', 'Japan', 36.2, 138.3, [35.7, 139.7]],
  ['IN', 'India', 22, 79, [19.1, 72.9]],
  ['ZA', 'South Africa', -29, 25, [-33.9, 18.4]],
  ['AE', 'United Arab Emirates', 24, 54, [25.2, 55.3]],
  ['NG', 'Nigeria', 9, 8, [6.5, 3.4]],
];
const NODES = COUNTRIES.flatMap(([country, countryName, , , ...places]) =>
  places.map(([lat, lon], place) => ({ id: `${country}-${place + 1}`, lat, lon, self: false, country, countryName })),
);

const nodesOf = (count: number) => NODES.slice(0, count).map((node, place) => ({ ...node, self: place === 0 }));

function nodesInfo(count: number) {
  const nodes = nodesOf(count);
  const countries = COUNTRIES.map(([code, name, lat, lon]) => {
    return { code, name, lat, lon, count: nodes.filter(({ country }) => country === code).length };
  }).filter((country) => country.count > 0);
  return { nodes, countries, totals: { nodes: nodes.length, countries: countries.length } };
}
