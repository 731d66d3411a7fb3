/*
 * Pins down the English wording and the decisions that the node's screen derives from host
 * reports. Tables of cases cover the status line, the shorter spoken word and the disk sizes;
 * single tests cover the download text and the rules for offering a node to the wallet. Two small
 * fixtures supply a running node and a connected wallet, and each case overrides only the fields
 * it is about.
 */
import { expect, test } from 'vitest';
import type { NodeStatus, WalletdStatus } from '../../platform/desktopHostMessages';
import { downloadText } from '../downloads';
import { canServeWallet, formatDiskBytes, nodeStateWord, nodeStatusText, walletWarnings } from './nodeModel';

/**
 * Sync and history fields stay undefined unless a case sets them, which is why node({}) reads as
 * starting and not as syncing.
 */
const node = (status: Partial<NodeStatus>): NodeStatus => ({ running: true, managed: true, ...status });
/**
 * Reads from elsewhere and is connected, so by itself it neither rules out an offer nor causes a
 * warning.
 */
const wallet: WalletdStatus = { running: true, node_source: 'remote', node_connected: true };

// Stopped wins over is_synced, and an undefined history_complete doesn't count as filling: only an
// explicit false does. 42.25 becomes 422.5 tenths, rounds to 423 and reads 42.3.
test.for([
  [undefined, 'Checking…'],
  [node({ running: false, is_synced: true }), 'Stopped'],
  [node({}), 'Starting…'],
  [node({ sync_progress: 42.25 }), 'Syncing · 42.3%'],
  [node({ sync_progress: 5, history_complete: false }), 'Syncing · 5.0% · filling shielded history'],
  [node({ is_synced: true, sync_progress: 100 }), 'Synced'],
  [node({ is_synced: true, history_complete: false }), 'Filling shielded history'],
  [node({ is_synced: true, history_complete: false, history_from_daa: 4_500_000 }), 'Filling shielded history · from DAA 4,500,000'],
] as const)('%o reads "%s"', ([status, text]) => {
  expect(nodeStatusText(status)).toBe(text);
});

// The word carries no figures, so the percentage and the DAA score drop out. Filling also takes
// precedence over syncing here, unlike in the status line.
test.for([
  [node({ running: false }), 'Stopped'],
  [node({ sync_progress: 42.25 }), 'Syncing'],
  [node({ is_synced: true, sync_progress: 100 }), 'Synced'],
  [node({ sync_progress: 5, history_complete: false, history_from_daa: 4_500_000 }), 'Filling shielded history'],
] as const)('%o is read out as "%s"', ([status, word]) => {
  expect(nodeStateWord(status)).toBe(word);
});

// Below GB the size is rounded whole: 1,536 / 1,024 = 1.5 gives 2 KB. TB is the last unit, so
// 3,000 of them stay undivided.
test.for([
  [0, '0 B'],
  [1_023, '1023 B'],
  [1_024, '1 KB'],
  [1_536, '2 KB'],
  [5 * 1_024 ** 3, '5.0 GB'],
  [3_000 * 1_024 ** 4, '3000.0 TB'],
] as const)('%i bytes are %s', ([bytes, text]) => {
  expect(formatDiskBytes(bytes)).toBe(text);
});

test('a download of unknown size names its phase only', () => {
  const progress = { component: 'vesh-node', phase: 'downloading', received: 41 };
  expect([downloadText(undefined), downloadText(progress), downloadText({ ...progress, total: 100 })]).toEqual([
    'Preparing…',
    'downloading',
    'downloading · 41%',
  ]);
});

// The preset, the current source and the history can each block the offer on their own.
test('the wallet is offered a node only when that has the whole history', () => {
  const synced = node({ is_synced: true });
  expect(canServeWallet(synced, wallet, 'shielded')).toBe(true);
  expect(canServeWallet(synced, wallet, 'mining')).toBe(false);
  expect(canServeWallet(synced, { ...wallet, node_source: 'local' }, 'shielded')).toBe(false);
  const filling = node({ is_synced: true, history_complete: false, history_from_daa: 7_000 });
  expect(canServeWallet(filling, wallet, 'shielded')).toBe(false);
  expect(walletWarnings(filling, wallet, 'shielded')).toEqual([expect.stringContaining('from peers (currently from DAA 7,000)')]);
  // One warning each for the lost connection, the engine's error and the mining preset; the node
  // is synced and not filling, so it adds none.
  expect(walletWarnings(synced, { ...wallet, node_connected: false, error: 'no disk' }, 'mining')).toHaveLength(3);
});
