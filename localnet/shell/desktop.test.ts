// The app's end of the bridge against the simulated host, over the wire.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { replaceClock } from '../../src/platform/clock';
import { callHost, onHostEvent } from '../../src/platform/desktopHost';
import type { HostCommands, HostEvents, WalletApiRequest } from '../../src/platform/desktopHostMessages';
import { TestClock } from '../../src/platform/testClock';
import { ledgerReady } from '../../src/ledger/bytes';
import { controlOf } from '../control';
import { type Network, startNetwork } from '../network';
import { freePort } from '../testNetwork';
import { TestWallet } from '../testWallet';
import { installBridge } from './page';

const folder = mkdtempSync(join(tmpdir(), 'desktop-'));
const clock = new TestClock();
let network: Network;

const start = async () => {
  network = await startNetwork({ folder, secret: new Uint8Array(32).fill(7), firstBlocks: 2_000, blocksPerSecond: 0 });
};
const restart = async () => {
  await network.stop();
  await start();
  installBridge('desktop', network.desktop);
};
beforeAll(start);
/** Each test sees a page that was loaded anew. */
beforeEach(() => installBridge('desktop', network.desktop));
afterAll(async () => {
  globalThis.veshDesktop = undefined;
  replaceClock();
  await network.stop();
  rmSync(folder, { recursive: true });
});

/** Lets time pass until the host has answered. */
async function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  let waiting = true;
  void answer.catch(() => {}).finally(() => (waiting = false));
  while (waiting) await clock.pass(100);
  return answer;
}

const hex = expect.stringMatching(/^[0-9a-f]{64}$/);
const status: WalletApiRequest = {
  method: 'GET',
  path: '/api/status',
  body: null,
  walletToken: 'a'.repeat(32),
  timeoutMs: 5_000,
  base: null,
};
const passphrase = 'correct horse';
const config = { base: expect.stringMatching(/^http:/), token: hex, node_addr: expect.any(String) };
const saved = { path: expect.stringMatching(/\.json$/), folder: expect.stringMatching(/backups$/) };
const nodes = { veshMode: 'local', stratumPort: 5_555, minShareDiff: 8_192 } as const;
const lists = { vesh: true, bridge: true, kaspa: false };
await ledgerReady;
const ADDRESS = new TestWallet('').address;
const KASPA_ADDRESS = `kaspa:${'q'.repeat(61)}`;
const openPort = await freePort();

type Session = { [Name in keyof HostCommands]: [args: Parameters<HostCommands[Name]>[0], answer: unknown] };

/**
 * In the order in which a user might come to them; those that need an answer of another one have a test below. Without
 * an answer the host only says that it is done.
 */
const session: Omit<Session, 'public_explorer_get' | 'read_backup_file' | 'restore_backup'> = {
  vault_status: [undefined, { state: 'missing', unlocked: true }],
  wallet_config: [undefined, { ...config, mode: 'remote', fast_sync: true, node_running: false, node_binary: null }],
  wallet_api_request: [status, { status: 200, body: expect.stringContaining('daa_score') }],
  set_fast_sync: [{ on: false, url: 'https://files.example' }, { ...config, fast_sync: false, chain_files_url: 'https://files.example' }],
  set_tray_labels: [{ open: 'Open', quit: 'Quit' }, undefined],

  diag_config: [undefined, { salt: expect.stringMatching(/^[0-9a-f]{32}$/), level: 'normal', procUptimeMs: expect.any(Number) }],
  diag_append: [{ lines: ['{"ev":"one"}', '{"ev":"two"}'] }, undefined],
  diag_stats: [undefined, { files: 1, bytes: expect.any(Number) }],
  diag_export: [{ header: '{"app":"vesh"}' }, { path: expect.stringMatching(/\.jsonl$/) }],
  diag_set_level: [{ level: 'verbose' }, undefined],
  diag_clear: [undefined, undefined],

  install_local_components: [{ selection: lists }, undefined],
  control_config: [undefined, { components: { vesh_node: true, bridge: true, kaspa_node: false }, data_dir: expect.any(String) }],
  set_node_options: [{ preset: 'archival', publicP2p: false }, undefined],
  start_node_preset: [{ preset: 'shielded', publicP2p: true }, undefined],
  node_status: [undefined, { running: true, managed: true }],
  set_node_source: [{ mode: 'local', nodeAddr: null, nodeBinary: null }, { ...config, mode: 'local', node_running: true }],
  walletd_status: [undefined, { running: true, node_source: 'local', node_connected: true, balance: expect.anything() }],
  stop_node: [undefined, undefined],
  start_solo_mining: [{ ...nodes, payoutAddress: ADDRESS }, undefined],
  start_dual_mining: [{ ...nodes, veshPayout: ADDRESS, kaspaPayout: KASPA_ADDRESS, kaspaMode: 'local' }, undefined],
  start_cpu_miner: [{ threads: 2, miningAddress: ADDRESS }, undefined],
  mining_status: [undefined, { bridge_running: true, mode: 'dual', kaspa_node_running: true, cpu_miner_running: true }],
  stop_mining: [undefined, undefined],
  stop_cpu_miner: [undefined, undefined],
  set_engine_log_level: [{ verbose: true }, undefined],
  service_logs: [{ service: 'vesh-node', limit: 1 }, [{ service: 'vesh-node', stream: 'stdout', line: '[INFO] vesh_node: stopped' }]],

  start_explorer_backend: [undefined, undefined],
  set_desktop_autostart: [{ enabled: true }, undefined],
  set_host_access: [
    { walletAccess: 'lan', walletAccessPort: openPort, walletPublicUrl: '', nodeLanRpc: false, nodePublicP2p: true },
    undefined,
  ],
  self_host_status: [
    undefined,
    {
      wallet_pairing_uris: [expect.stringMatching(/^vesh\+http:\/\/127.0.0.1:\d+#token=\w{64}&wallet=\w{32}&net=mainnet$/)],
      node_mode: 'remote', // the stopped node can't serve the wallet
      explorer_running: true,
      autostart_enabled: true,
    },
  ],
  stop_explorer_backend: [undefined, undefined],
  local_network_info: [undefined, { lan_ips: [expect.any(String)] }],

  write_backup: [{ contents: '{"magic":"vesh-wallet-backup"}' }, saved],
  list_backups: [undefined, [expect.stringContaining('vesh-wallet-backup')]],
  backup_wallet: [{ backupPassphrase: passphrase }, saved],
  reveal_path: [{ path: folder }, undefined],
  set_passphrase: [{ passphrase }, config],
  lock_wallet: [undefined, undefined],
  unlock: [{ passphrase }, config],
  forget_wallet: [{ token: null }, undefined],
};

test.for(Object.entries(session))('%s', async ([command, [args, answer]]) => {
  const given = await inTime(globalThis.veshDesktop!.invoke(command, args));
  expect({ given }).toMatchObject({ given: answer });
});

test('after a new start paired phones still reach the wallet, and what was installed is there', async () => {
  const { wallet_access_token } = await callHost('self_host_status');
  const { components } = await callHost('control_config');
  await restart();
  const headers = { Authorization: `Bearer ${wallet_access_token}`, 'X-Wallet-Token': 'a'.repeat(32) };
  expect((await fetch(`http://127.0.0.1:${openPort}/api/status`, { headers })).status).toBe(200);
  expect(await callHost('control_config')).toMatchObject({ components });
  await callHost('unlock', { passphrase });
});

describe('the vault', () => {
  test('stays sealed over a new start, and opens only with its passphrase', async () => {
    const { token } = await callHost('set_passphrase', { passphrase });
    await restart();
    expect(await callHost('vault_status')).toEqual({ state: 'encrypted', unlocked: false });
    await expect(callHost('wallet_config')).rejects.toThrow('The wallet is locked.');
    await expect(callHost('wallet_api_request', status)).rejects.toThrow('The wallet is locked.');
    await expect(callHost('unlock', { passphrase: 'correct house' })).rejects.toThrow('Wrong passphrase.');
    expect(await callHost('unlock', { passphrase })).toMatchObject({ token });
  });

  test('comes back from a backup, also after another wallet took its place', async () => {
    const { token } = await callHost('wallet_config');
    const { path } = await callHost('backup_wallet', { backupPassphrase: 'for the backup' });
    expect(await callHost('read_backup_file', { path })).not.toContain(token);
    await callHost('forget_wallet', { token });
    expect((await callHost('wallet_config')).token).not.toBe(token);

    const wrong = { path, backupPassphrase: passphrase, passphrase };
    await expect(callHost('restore_backup', wrong)).rejects.toThrow('Wrong passphrase.');
    expect(await callHost('restore_backup', { ...wrong, backupPassphrase: 'for the backup' })).toMatchObject({ token });
  });

  test('lets the app read backups, and no other file', async () => {
    await expect(callHost('read_backup_file', { path: join(folder, 'chain.log') })).rejects.toThrow('no backup file');
  });
});

test('the node starts, syncs, fills in its history and stops, and tells of each step', async () => {
  const heard: (keyof HostEvents)[] = [];
  const ends = await Promise.all([
    onHostEvent('service-state', () => heard.push('service-state')),
    onHostEvent('service-log', () => heard.push('service-log')),
  ]);
  await inTime(callHost('install_local_components', { selection: { vesh: true, bridge: false, kaspa: false } }));
  await callHost('start_node_preset', { preset: 'shielded', publicP2p: false });
  expect(await callHost('node_status')).toMatchObject({ running: true, error: 'connection refused' });
  await clock.pass(6_000);
  expect(await callHost('node_status')).toMatchObject({ is_synced: false, sync_progress: 50, history_complete: false });
  await clock.pass(6_000);
  expect(await callHost('node_status')).toMatchObject({ is_synced: true, history_complete: false });
  await clock.pass(8_000);
  expect(await callHost('node_status')).toMatchObject({ is_synced: true, history_complete: true });

  await callHost('set_node_source', { mode: 'local', nodeAddr: null, nodeBinary: null });
  await expect(callHost('start_node_preset', { preset: 'mining', publicP2p: false })).rejects.toThrow('The wallet uses this node.');
  await callHost('stop_node');
  expect(await callHost('node_status')).toMatchObject({ running: false, last_exit: 'stopped by the user' });
  expect(await callHost('wallet_config')).toMatchObject({ mode: 'remote' });
  await vi.waitFor(() => expect(new Set(heard)).toEqual(new Set(['service-state', 'service-log'])));
  for (const end of ends) end();
});

test('the miner now and then finds the next block', async () => {
  const control = controlOf(network.browser);
  await inTime(callHost('install_local_components', { selection: lists }));
  await callHost('start_solo_mining', { ...nodes, veshMode: 'custom', veshNodeAddr: '10.0.0.2:16110', payoutAddress: network.shop });
  await clock.pass(30_000);
  await vi.waitFor(async () => {
    await control('blocks', { count: 1 });
    await clock.pass(1_000);
    expect((await callHost('mining_status')).blocks_found).toBeGreaterThan(0);
  });
});

test('nobody mines to an address that cannot be paid', async () => {
  const start = { ...nodes, payoutAddress: `${ADDRESS.slice(0, -1)}${ADDRESS.endsWith('q') ? 'p' : 'q'}` };
  await expect(callHost('start_solo_mining', start)).rejects.toThrow('This address cannot be paid.');
});

test('devices of the local network reach the wallet with the access token only', async () => {
  const port = await freePort();
  const access = { walletAccessPort: port, walletPublicUrl: '', nodeLanRpc: false, nodePublicP2p: true };
  await callHost('set_host_access', { ...access, walletAccess: 'lan' });
  const { wallet_access_urls, wallet_access_token } = await callHost('self_host_status');
  expect(wallet_access_urls).toEqual([`http://127.0.0.1:${port}`]);
  const ask = async (token = '') => {
    const headers = { Authorization: `Bearer ${token}`, 'X-Wallet-Token': 'a'.repeat(32) };
    return (await fetch(`${wallet_access_urls[0]}/api/status`, { headers })).status;
  };
  expect([await ask(wallet_access_token), await ask('a'.repeat(64)), await ask()]).toEqual([200, 401, 401]);
  const taken = { ...access, walletAccessPort: Number(new URL(network.browser).port), walletAccess: 'lan' } as const;
  await expect(callHost('set_host_access', taken)).rejects.toThrow('Another program uses port');
  await callHost('set_host_access', { ...access, walletAccess: 'device' });
  await expect(ask(wallet_access_token)).rejects.toThrow('fetch failed');
});

test('updates are offered until they are installed, and services write as fast as they are told to', async () => {
  const control = controlOf(network.browser);
  const updates = async () => {
    const { vesh_node_update_available, bridge_update_available } = (await callHost('control_config')).components;
    return [vesh_node_update_available, bridge_update_available];
  };
  await control('offerUpdates', {});
  expect(await updates()).toEqual([true, true]);
  await inTime(callHost('install_local_components', { selection: { vesh: true, bridge: false, kaspa: false } }));
  expect(await updates()).toEqual([false, true]);

  await control('logLines', { perSecond: 200 });
  await clock.pass(1_000);
  await vi.waitFor(async () => expect((await callHost('service_logs', { service: 'vesh-node', limit: 2_000 })).length).toBeGreaterThan(200));
  await control('logLines', { perSecond: 0 });
});

test('the host reads the public explorer, and nothing else there', async () => {
  const { txid } = await controlOf(network.browser)('pay', { to: network.shop, amounts: ['100000000'] });
  expect(await callHost('public_explorer_get', { path: `/transactions/${txid}` })).toMatchObject({ is_accepted: false });
  await expect(callHost('public_explorer_get', { path: '/../daemon/health' })).rejects.toThrow('not a path of the explorer');
});

describe('trouble', () => {
  test('any command can be made to fail', async () => {
    await controlOf(network.browser)('trouble', { route: '/shell/list_backups', status: 500, body: { error: 'The disk is full.' } });
    await expect(callHost('list_backups')).rejects.toThrow('The disk is full.');
    expect(await callHost('list_backups')).toHaveLength(3);
  });

  test('a wallet service that stays silent is given up after the time limit', async () => {
    await controlOf(network.browser)('trouble', { route: '/daemon/api/status', delayMs: 500 });
    await expect(callHost('wallet_api_request', { ...status, timeoutMs: 50 })).rejects.toThrow('did not answer in time');
  });

  test('another site cannot send commands', async () => {
    const form = { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body: '{"passphrase":"chosen by them"}' };
    expect((await fetch(`${network.desktop}/shell/set_passphrase`, form)).status).toBe(415);
  });
});

test('the stored log keeps its newest lines behind the header of an export', async () => {
  await callHost('diag_append', { lines: ['{"ev":"kept"}'] });
  const { path } = await callHost('diag_export', { header: '{"app":"vesh"}' });
  const lines = readFileSync(path, 'utf8').trim().split('\n');
  expect([lines[0], lines.at(-1)]).toEqual(['{"app":"vesh"}', '{"ev":"kept"}']);
});
