import { expect, test } from 'vitest';
import type { WalletStatus } from '../connection/serviceRecords';
import type { LocalTx } from '../stores/sentLog';
import { balanceOf, isRebuilding, leavingCoins, scanPlace } from './balance';
import { daemonErrorText } from './daemonError';
import { secondsLeft, withSample } from './scanEta';

const sent = (spentTv: number): LocalTx => {
  const tx = { txid: 'ab', to: 'vesh:q', amountTv: spentTv, feeTv: 0, ts: 1, preTv: 0, payId: 'pay' };
  return { ...tx, spentTv, pending: true };
};

test.for<[WalletStatus, LocalTx[], object]>([
  [{ balance_tv: '10' }, [], { total: 10, outflow: 0, unready: 0, ready: 10 }],
  [{ balance_tv: '1', pending_change_tv: '0.25', pending_out_tv: '0.25' }, [sent(0.5)], { total: 0.75, outflow: 0.5, unready: 0.25, ready: 0.5 }],
  [{ balance_tv: '5', spendable_tv: '2', maturing_tv: '3', pending_in_tv: '1' }, [], { total: 6, outflow: 0, unready: 4, ready: 2 }],
  [{ balance_tv: '1', pending_out_tv: '2' }, [], { total: 0, outflow: 2, unready: 0, ready: 0 }],
  [{}, [], { total: 0, outflow: 0, unready: 0, ready: 0 }],
])('%j with %j on its way out comes to %j', ([status, txs, balance]) => {
  expect(balanceOf(status, txs)).toEqual(balance);
});

test('the fee of a merge is no payment on its way out', () => {
  expect([0.49, 3].map((outflow) => leavingCoins({ ...balanceOf({}, []), outflow }))).toEqual([0, 3]);
});

const known = { balanceTv: 10, spendableTv: 10, maturingTv: 0, noteCount: 1, ts: 1 };

test.for([
  [{ synced: false, scanned_blocks: 0 }, undefined, true],
  [{ synced: false, scanned_blocks: 5, balance_tv: '9.96' }, known, false],
  [{ synced: false, scanned_blocks: 5, balance_tv: '9.94' }, known, true],
  [{ synced: true, scanned_blocks: 5, balance_tv: '1' }, known, false],
] as const)('%j after %j is being rebuilt: %s', ([status, lastKnown, rebuilding]) => {
  expect(isRebuilding(status, lastKnown)).toBe(rebuilding);
});

test('a service that opens the wallet again goes on where it was', () => {
  const opening = { loading: true, scanned_blocks: 0, chain_len: 0 };
  expect(scanPlace(opening, { scanned_blocks: 5_000, chain_len: 10_000 })).toMatchObject({ resumes: true, scanned: 5_000, total: 10_000 });
  expect(scanPlace(opening, undefined)).toMatchObject({ resumes: false, scanned: 0 });
});

test.for<[string, string]>([
  ['RESOURCE EXHAUSTED: Max Clients', 'daemonError.nodeBusy'],
  ['connection reset by peer', 'daemonError.network'],
  ['the tree is broken', 'daemonError.generic'],
])('%s is explained by %s', ([error, key]) => {
  expect(daemonErrorText(error)).toBe(key);
});

test('the time left is judged by the last two minutes, and only with enough to go by', () => {
  const after = (seconds: number[], scanned = (second: number) => second * 100) =>
    seconds.reduce<ReturnType<typeof withSample>>((samples, second) => withSample(samples, { at: second * 1_000, scanned: scanned(second) }), []);
  expect(secondsLeft(after([0, 6, 12, 18]), 10_000, 18_000)).toBeUndefined();
  expect(secondsLeft(after([0, 6, 12, 18, 24]), 10_000, 24_000)).toBe(76);
  expect(after([0, 60, 120, 180, 240]).map(({ at }) => at / 1_000)).toEqual([120, 180, 240]);
  expect(withSample(after([0, 6]), { at: 12_000, scanned: 5 })).toEqual([{ at: 12_000, scanned: 5 }]);
});
