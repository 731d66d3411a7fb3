import { expect, test } from 'vitest';
import type { WalletStatus } from '../../connection/serviceRecords';
import { setWalletdBase } from '../../connection/walletdBase';
import { createWallet } from '../../connection/walletRegistry';
import { addScanSample } from '../../platform/syncRate';
import { diagnosticsRows, diagnosticsText } from './diagnosticsRows';

const facts = (status?: WalletStatus) => Object.fromEntries(diagnosticsRows(status));

test('without a status there are four facts', () => {
  setWalletdBase('https://service.example');
  expect(diagnosticsText(diagnosticsRows(undefined))).toBe(
    `service                  https://service.example
service kind             Custom
status                   no answer from the service yet
app                      dev · web`,
  );
});

test('no fact opens a wallet or a service', () => {
  const token = createWallet();
  setWalletdBase('https://me:pass@word@service.example/daemon');
  const error = `http://me:secret@127.0.0.1:8501/api?token=${token} refused`;
  expect(facts({ error })).toMatchObject({
    service: 'https://service.example/daemon',
    'daemon error': `http://127.0.0.1:8501/api?token=${token.slice(0, 6)}…[redacted] refused`,
  });
});

test.for<[what: string, samples: [second: number, scanned: number, tip: number][], rows: Record<string, string>]>([
  ['near the tip', [[0, 1_195, 1_200]], { behind: '5 blocks (5 held back until settled)', 'lag beyond that': '0 blocks', 'measured over': 'collecting…' }],
  [
    'on its way',
    [
      [0, 1_000, 12_264],
      [100, 2_000, 12_264],
    ],
    { behind: '10,264 blocks (200 held back until settled)', 'lag beyond that': '10,000 blocks', speed: '10 blk/s', eta: '16m 40s', 'measured over': '1m 40s / 2 polls' },
  ],
  [
    'standing still',
    [
      [0, 1_000, 12_264],
      [30, 1_000, 12_264],
    ],
    { speed: 'STALLED (no progress)', eta: '—' },
  ],
])('a scan %s', ([what, samples, rows]) => {
  for (const [second, scanned, tip] of samples) addScanSample(scanned, tip, what, second * 1_000);
  expect(facts({})).toMatchObject(rows);
});

test.for<[status: WalletStatus, rows: Record<string, string | undefined>]>([
  [{}, { 'node reachable (daemon)': 'not reported', 'can send now': undefined, 'spend index build': undefined, 'chain files': undefined }],
  [{ node_connected: false, spend_ready: false }, { 'node reachable (daemon)': 'false', 'can send now': 'false' }],
  [{ daa_score: 21_118_204, chain_len: 7 }, { 'chain tip (daemon)': '21,118,204' }],
  [{ warming: true }, { 'spend index build': 'running', '  leaves folded': undefined }],
  [
    { warming: true, warming_pct: 12.345, warming_eta_secs: 61, warming_done_leaves: 1_000, warming_total_leaves: 9_000 },
    { 'spend index build': 'running 12.3% · 1m 01s left', '  leaves folded': '1,000 / 9,000' },
  ],
  [{ missing_history: true }, { 'missing history': 'true — daemon serves from DAA ?' }],
  [
    { chain_files: { source: 'files', pages_served: 1_200, segments_loaded: 3, downloaded_mb: 1234.5, refetched_segments: 0 } },
    { 'chain files': 'files', '  served from files': '1,200 pages · 3 segments · 1234.5 MB downloaded', '  re-downloaded': undefined },
  ],
  [
    { chain_files: { source: 'files', disabled: true, refetched_segments: 2 } },
    { 'chain files': 'OFF — a check failed, reading from the node (files)', '  re-downloaded': '2 segments fetched more than once' },
  ],
])('%o is told as %o', ([status, rows]) => {
  const told = facts(status);
  expect(Object.fromEntries(Object.keys(rows).map((label) => [label, told[label]]))).toEqual(rows);
});
