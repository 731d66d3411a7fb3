import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { controlOf } from '../../localnet/control';
import { startNetwork } from '../../localnet/network';
import { TestWallet } from '../../localnet/testWallet';
import { happen, renderPage } from '../../tools/renderPage';
import { type BrowserWallet, plugBrowserWallet } from '../connection/browserWallet';
import { setWalletdBase } from '../connection/walletdBase';
import { replaceClock } from '../platform/clock';
import { pageLocks, replaceLocks } from '../platform/lock';
import { getStored } from '../platform/storage';
import { TestClock } from '../platform/testClock';
import {
  maintenanceEnabled,
  type MaintenanceFacts,
  type MaintenanceOptions,
  setMaintenanceEnabled,
  shouldRunMaintenance,
  useNoteMaintenance,
} from './noteMaintenance';

const MINUTE_MS = 60_000;
const NOW = Date.UTC(2026, 0, 1);

const many = { synced: true, spend_ready: true, note_count: 49, spendable_sompi: '30000000', address: 'vesh:ann' };
const due: MaintenanceFacts = {
  status: many,
  busy: false,
  enabled: true,
  lastRunAt: undefined,
  consecutiveFailures: 0,
  lastFailureAt: undefined,
  now: NOW,
};
const failed = (times: number, minutesAgo: number) => ({ consecutiveFailures: times, lastFailureAt: NOW - minutesAgo * MINUTE_MS });

test.for<[string, Partial<MaintenanceFacts>]>([
  ['run', {}],
  ['disabled', { enabled: false, busy: true }],
  ['busy', { busy: true, status: undefined }],
  ['not-synced', { status: undefined }],
  ['not-spend-ready', { status: { ...many, spend_ready: false } }],
  ['few-notes', { status: { ...many, note_count: 48 } }],
  ['too-soon', { lastRunAt: NOW - 14 * MINUTE_MS }],
  ['run', { lastRunAt: NOW - 15 * MINUTE_MS }],
  ['run', { lastRunAt: NOW + MINUTE_MS }], // the clock was set back
  ['backing-off', failed(3, 59)],
  ['run', failed(3, 60)],
  ['backing-off', failed(9, 239)],
  ['run', failed(9, 240)],
  ['nothing-spendable', { status: { ...many, spendable_sompi: '24578600' } }],
  ['nothing-spendable', { status: { ...many, spendable_sompi: '1.5' } }],
])('%s: %o', ([expected, facts]) => {
  const decision = shouldRunMaintenance({ ...due, ...facts });
  expect(decision.run ? 'run' : decision.because).toBe(expected);
});

describe('while the wallet is open', () => {
  let clock: TestClock;
  let options: MaintenanceOptions;
  /** How often a merge was tried. */
  let tries: number;

  beforeEach(() => {
    clock = new TestClock(NOW);
    replaceLocks(pageLocks());
    tries = 0;
    const getSeed = async () => {
      tries += 1;
      throw new Error('No seed.');
    };
    options = { status: many, token: 'ann', network: 'mainnet', busy: false, getSeed, onMerged: () => {} };
  });
  afterEach(() => {
    replaceClock();
    replaceLocks();
  });

  function Wallet() {
    useNoteMaintenance(options);
    return null;
  }
  const pass = (minutes: number) => happen(() => clock.pass(minutes * MINUTE_MS));

  test('failures make the next try later, and those of one wallet are not held against another', async () => {
    const { rerender } = await renderPage(<Wallet />);
    await pass(0.9);
    expect(tries).toBe(0);
    await pass(0.1);
    expect(tries).toBe(1);
    await pass(14);
    expect(tries).toBe(1);
    await pass(1);
    expect(tries).toBe(2);
    options = { ...options, token: 'ben' };
    await rerender(<Wallet />);
    await pass(1);
    expect(tries).toBe(3);
  });

  test('nothing is merged when that is switched off, or the wallet runs in this browser', async () => {
    await renderPage(<Wallet />);
    setMaintenanceEnabled(false);
    expect([maintenanceEnabled(), getStored('maintenance_enabled')]).toEqual([false, 'off']);
    await pass(5);
    setMaintenanceEnabled(true);
    expect([maintenanceEnabled(), getStored('maintenance_enabled')]).toEqual([true, undefined]);
    plugBrowserWallet({ isOn: () => true } as BrowserWallet);
    await pass(5);
    expect(tries).toBe(0);
    plugBrowserWallet({ isOn: () => false } as BrowserWallet);
    await pass(1);
    expect(tries).toBe(1);
  });

  test.for([false, true])('the smallest notes become one, which is noted for the wallet that had them; the answer is lost: %s', async (isLost) => {
    const folder = mkdtempSync(join(tmpdir(), 'maintenance-'));
    const network = await startNetwork({ folder, secret: new Uint8Array(32).fill(7), firstBlocks: 0, blocksPerSecond: 0 });
    try {
      const control = controlOf(network.browser);
      const ann = await new TestWallet(`${network.browser}/daemon`).open();
      await control('pay', { to: ann.address, amounts: Array<string>(50).fill('100000000') });
      await control('blocks', { count: 700 });
      setWalletdBase(`${network.browser}/daemon`);
      if (isLost) await control('trouble', { route: '/submit', cutAfter: 0, when: 'after' });
      const merged: string[] = [];
      const getSeed = async () => {
        options = { ...options, token: 'ben', onMerged: () => merged.push('ben') }; // chosen meanwhile
        await rerender(<Wallet />);
        return ann.phrase;
      };
      const status = await ann.status();
      options = { ...options, status, token: ann.token, getSeed, onMerged: () => merged.push('ann') };
      const { rerender } = await renderPage(<Wallet />);
      await pass(1);
      await vi.waitFor(async () => {
        await control('blocks', { count: 700 });
        expect(await ann.status()).toMatchObject({ note_count: 55 - 37 });
      }, 5_000);
      const lastRun = (token: string) => getStored(`maintenance_last_run_${token}`);
      expect([lastRun(ann.token), lastRun('ben'), merged]).toEqual([String(clock.now()), undefined, []]);
    } finally {
      await network.stop();
      rmSync(folder, { recursive: true });
    }
  });
});
