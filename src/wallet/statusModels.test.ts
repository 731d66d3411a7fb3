import { beforeEach, describe, expect, test } from 'vitest';
import { estimateDaaScore } from '../custody/birthdays';
import { t } from '../i18n/translate';
import { TestClock } from '../platform/testClock';
import { birthdayFromDate, clampSuggestion } from './birthdays';
import { fmtEtaText, formatElapsedText, formatRemaining, formatStatusDuration } from './durations';
import {
  isConsolidationRow,
  isPlausibleTimestamp,
  localTxConfLabel,
  projectConfirmations,
  sortHistoryRows,
  visibleDeviceRows,
} from './historyRows';
import { looksLikeProgress, presentStatus, type StatusFacts } from './presentStatus';

const HOUR = 3_600_000;
const NOW = Date.UTC(2026, 11, 22, 12);
beforeEach(() => {
  new TestClock(NOW);
});

const ready: StatusFacts = {
  online: true,
  loading: false,
  synced: true,
  scannedBlocks: 60_000,
  chainLen: 60_000,
  haveConfirmedBalance: true,
  browserMode: false,
  warming: false,
};

test.for<[string, Partial<StatusFacts>, object]>([
  ['ready', {}, { phase: 'ready', tone: 'ok', balanceIsFinal: true, canSpend: true, label: 'Ready' }],
  ['offline', { online: false }, { phase: 'offline', canSpend: false, balanceIsFinal: false }],
  ['opening', { loading: true, scannedBlocks: 0, downloadPct: 40 }, { phase: 'opening', detail: 'Downloading chain data… 40%' }],
  ['without its node', { nodeConnected: false }, { phase: 'offline', pct: undefined, progress: { scanned: 60_000, total: 60_000 } }],
  ['not sure about its node', { nodeConnected: undefined }, { phase: 'ready' }],
  ['on the test network', { network: 'testnet' }, { phase: 'almost-ready', canSpend: false, label: 'Finishing up' }],
  ['on the test network in a browser', { network: 'testnet', browserMode: true }, { phase: 'ready', label: 'Up to date' }],
  ['only watched', { viewOnly: true, spendReady: false }, { phase: 'ready', canSpend: false, label: 'Up to date' }],
  [
    'able to pay while it reads on',
    { synced: false, spendReady: true, blocksBehind: 1_234, loading: true, loadingReason: 'node_slow' },
    { phase: 'catching-up', canSpend: true, detail: expect.stringContaining('1,234') },
  ],
  [
    'slowed down by its node',
    { synced: false, loading: true, loadingReason: 'node_slow' },
    { phase: 'catching-up', detail: t('status.loadingReason.node_slow') },
  ],
  ['near the tip', { synced: false, scannedBlocks: 58_001, etaSeconds: 60 }, { pct: undefined, eta: 'about 1 minute left' }],
  ['far from the tip', { synced: false, scannedBlocks: 58_000 }, { pct: 97, pctFine: '96.6%' }],
  ['almost there', { synced: false, scannedBlocks: 59_999, haveConfirmedBalance: false }, { phase: 'setting-up', pctFine: '99.9%' }],
  ['begun late', { synced: false, scannedBlocks: 35_000, scanFrom: 10_000 }, { pct: 50, pctFine: '50.0%' }],
  ['warming', { warming: true, warmingSeconds: 4 }, { phase: 'almost-ready', label: 'Almost ready', pct: undefined }],
  [
    'warming with a count',
    { warming: true, warmingSeconds: 60, warmingPct: 100.04, warmingEtaSeconds: 50 },
    { pct: 100, pctFine: '100.0%', eta: 'about 1 minute', detail: expect.stringContaining('about 1 minute so far') },
  ],
])('a wallet is %s', ([, facts, presentation]) => {
  expect(presentStatus({ ...ready, ...facts })).toMatchObject(
    Object.fromEntries(Object.entries(presentation).filter(([, value]) => value !== undefined)),
  );
  for (const [key, value] of Object.entries(presentation)) {
    expect({ [key]: presentStatus({ ...ready, ...facts })[key as 'pct'] }).toEqual({ [key]: value });
  }
});

test.for([
  [-1, ''],
  [44, 'less than a minute'],
  [45, 'about 1 minute'],
  [3_570, 'about 1 hour'],
  [5_400, 'about 1h 30m'],
  [21_600, 'several hours'],
] as const)('%d seconds are "%s"', ([seconds, words]) => {
  expect(formatStatusDuration(seconds)).toBe(words);
});

test.for([
  [44, 'under a minute left'],
  [45, '~1 min left'],
  [3_570, '~1h left'],
  [30_000, '~8h 20m left'],
] as const)('a scan of %d more seconds takes "%s"', ([seconds, words]) => {
  expect(fmtEtaText(seconds)).toBe(words);
});

test.for([
  [Number.NaN, '0s'],
  [59, '59s'],
  [60, '1m'],
  [75, '1m 15s'],
] as const)('%d seconds have gone by as "%s"', ([seconds, words]) => {
  expect(formatElapsedText(seconds)).toBe(words);
});

test.for([
  [undefined, undefined],
  [NOW + 400, 'any moment now'],
  [NOW + 9_000, 'about 9s left'],
  [NOW + 65_000, 'about 1m left'],
  [NOW + 75_000, 'about 1m 15s left'],
] as const)('until %s it is "%s"', ([target, words]) => {
  expect(formatRemaining(target, NOW)).toBe(words);
});

test.for([
  ['reading blocks… ', true],
  ['Reading blocks…', false],
  ['no connection', false],
  ['the node behind this service has gone away.', false],
] as const)('the error "%s" only tells of progress: %s', ([error, isProgress]) => {
  expect(looksLikeProgress(error)).toBe(isProgress);
});

describe('history', () => {
  test('stands in order, also where clocks are wrong', () => {
    const rows = [
      { ts: 0, daaScore: 5 },
      { ts: NOW + 3 * HOUR, daaScore: 9 },
      { ts: NOW - HOUR },
      { ts: NOW + HOUR },
    ];
    expect(sortHistoryRows(rows)).toEqual([rows[3], rows[2], rows[1], rows[0]]);
    expect(isPlausibleTimestamp(Number.NaN)).toBe(false);
  });

  test.for([
    [{ serverConfs: 3, serverAt: NOW - 11_500 }, 13],
    [{ serverConfs: 3, serverAt: NOW - 120_000 }, 48],
    [{ serverConfs: 0, serverAt: NOW - 120_000 }, 0],
    [{ serverConfs: 18, serverAt: NOW, lastShown: 20 }, 20],
    [{ lastShown: 7 }, 7],
    [{}, undefined],
  ] as const)('%o counts %s confirmations', ([known, count]) => {
    expect(projectConfirmations(known)).toBe(count);
  });

  const sent = { txid: 'a', to: '', amountTv: 1, feeTv: 0, ts: NOW, preTv: 0, spentTv: 1, payId: 'a', pending: true };
  test.for([
    [{ confTries: 119 }, 'sending…'],
    [{ confTries: 120 }, 'not seen on-chain'],
    [{ confs: 1 }, '1 conf'],
    [{ confs: 3, confAt: NOW - 11_500 }, '13 confs'],
    [{ confs: 3, ts: NOW - 2 * HOUR }, 'confirmed'],
  ] as const)('an own payment with %o is "%s"', ([facts, label]) => {
    expect(localTxConfLabel({ ...sent, ...facts })).toBe(label);
  });

  test('shows an own payment until the service does, and knows merges', () => {
    const row = { txid: 'a', daaScore: 1, timestamp: NOW, amountVesh: 0, amountSompi: '0', feeSompi: '1' };
    expect(visibleDeviceRows([sent], [{ ...row, kind: 'received' }])).toEqual([sent]);
    expect(visibleDeviceRows([sent], [{ ...row, kind: 'sent' }])).toEqual([]);
    expect(isConsolidationRow({ ...row, kind: 'sent' })).toBe(true);
    expect(isConsolidationRow({ ...row, kind: 'sent', recipient: 'vesh:a' })).toBe(false);
  });
});

test('a date becomes a birthday with two days to spare', () => {
  const midnight = new Date(2026, 11, 19).getTime();
  const elapsed = Math.floor((NOW - midnight) / 1_000);
  expect(birthdayFromDate('2026-12-19', 9_000_000)).toBe(9_000_000 - elapsed - 172_800);
  expect(birthdayFromDate('2026-12-19', 0)).toBe(estimateDaaScore() - 86_400 - elapsed - 172_800);
  // A service that lies about the chain's end would hide the coins from every other one, too.
  expect(birthdayFromDate('2026-12-19', 900_000_000)).toBe(estimateDaaScore() - elapsed - 172_800);
  expect(['', 'soon', '2027-01-01'].map((date) => birthdayFromDate(date, 9_000_000))).toEqual([0, 0, 0]);
  expect([clampSuggestion('70', 60), clampSuggestion('50', 60), clampSuggestion(' ', 60), clampSuggestion('x', 60)]).toEqual([
    60,
    undefined,
    undefined,
    undefined,
  ]);
});
