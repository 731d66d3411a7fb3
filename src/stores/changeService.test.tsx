// Against the local network. `screens/connect/NetworkPrivacyCard.test.tsx` presses the buttons that lead here.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../../localnet/shell/page';
import { testNetwork } from '../../localnet/testNetwork';
import { TestWallet } from '../../localnet/testWallet';
import { type BrowserWallet, plugBrowserWallet } from '../connection/browserWallet';
import { walletdApi } from '../connection/endpoints';
import { embeddedTor } from '../connection/phoneServiceSettings';
import { serviceInUse } from '../connection/serviceInUse';
import { cacheStatus } from '../connection/statusCache';
import { setWalletdBase, setWalletdBearer, walletdBase, walletdBearer } from '../connection/walletdBase';
import { upsertWallet } from '../connection/walletRegistry';
import { activeWalletToken, setActiveWalletToken } from '../connection/walletTokens';
import { lockAppLock } from '../custody/vault';
import { fromHex, Reader } from '../ledger/bytes';
import { readViewKey } from '../ledger/keys';
import { openCopy } from '../ledger/notes';
import { readPayment } from '../ledger/payment';
import { pageLocks, replaceLocks } from '../platform/lock';
import { phonePlugin } from '../platform/phoneShell';
import { settings } from '../platform/settings';
import { changeService } from './changeService';
import { pairingQuestion } from './pairedWallet';
import { ensureEmbedded, stopEmbedded } from './phoneService';
import { walletdProfiles } from './profiles';

const reload = vi.fn<() => void>();
const network = await testNetwork();
const service = new URL(`${network.browser}/daemon`);
beforeEach(() => {
  localStorage.clear();
  replaceLocks(pageLocks());
  vi.stubGlobal('location', { origin: network.browser, reload });
  reload.mockClear();
});

test('the wallet that runs in this browser ends when another service is chosen', async () => {
  let on = true;
  const wallet = { isOn: () => on, setOn: async (next: boolean) => void (on = next), stop: vi.fn<() => void>() };
  plugBrowserWallet(wallet as unknown as BrowserWallet);
  setWalletdBearer('of my own server');
  expect(serviceInUse()).toBe('browser');
  await changeService({ to: 'public' });
  expect([serviceInUse(), walletdBearer(), wallet.stop.mock.calls.length, reload.mock.calls.length]).toEqual(['public', '', 1, 1]);
});

test('"Anonymous sends" goes along with the wallet', async () => {
  const friend = new TestWallet(service.href);
  setActiveWalletToken(friend.token);
  const move = async (isPrivate: boolean) => {
    setWalletdBase('https://before.example');
    cacheStatus({ has_wallet: true, address: friend.address, private_sends: isPrivate });
    await changeService({ to: 'public' });
  };
  await move(true);
  await walletdApi.watch(friend.fvk); // it had never heard of the wallet
  expect(await friend.status()).toMatchObject({ private_sends: true });
  await move(false);
  expect(await friend.status()).toMatchObject({ private_sends: false });
  await move(true);
  expect(await friend.status()).toMatchObject({ private_sends: true });
});

test('a payment leaves no copy that the user has ruled out, though the new service was busy when it was told', async () => {
  const wallets = await Promise.all([1, 2].map(() => new TestWallet(service.href).open()));
  setWalletdBase('https://before.example');
  for (const { token, address } of wallets) {
    upsertWallet(token, address);
    setActiveWalletToken(token);
    cacheStatus({ has_wallet: true, address, private_sends: true });
  }
  await network.control('trouble', { route: '/api/wallet/settings', status: 502 });
  await changeService({ to: 'public' });
  for (const { token, fvk } of wallets) {
    setActiveWalletToken(token);
    cacheStatus(await walletdApi.status()); // as the page does when it has loaded again
    const { bundle_hex } = await walletdApi.prepare({ fvkHex: fvk, to: network.shop, amountSompi: 1n });
    const { outputs } = readPayment(new Reader(fromHex(bundle_hex)));
    expect(outputs.map((output) => openCopy(readViewKey(fvk), output))).toEqual([undefined, undefined]);
  }
});

describe('on a phone', () => {
  beforeEach(() => {
    installBridge('android', network.android);
    Object.assign(settings, { walletService: '', onionService: '' });
  });
  afterEach(async () => {
    await stopEmbedded();
    globalThis.veshPhone = undefined;
  });

  const TOKEN = 'Access0123456789';

  /** A computer that serves the wallet answers at the root, to whoever names a wallet. */
  async function hostOfComputer(): Promise<string> {
    const computer = createServer(({ url, headers }, answer) => {
      answer.writeHead(url === '/health' || headers['x-wallet-token'] ? 200 : 401).end('{}');
    });
    await new Promise<void>((listening) => computer.listen(0, '127.0.0.1', listening));
    onTestFinished(() => void computer.close());
    return `127.0.0.1:${(computer.address() as AddressInfo).port}`;
  }

  test('a pairing link needs no wallet token, and its service is saved with its newest credential', async () => {
    const host = await hostOfComputer();
    await changeService({ to: 'own', address: `vesh+http://${host}#token=${TOKEN}`, saveAs: 'typed' });
    expect([walletdBase(), walletdBearer()]).toEqual([`http://${host}`, TOKEN]);
    expect(walletdProfiles.load()).toMatchObject([{ name: 'Paired wallet', address: `http://${host}`, bearer: TOKEN }]);
    expect(activeWalletToken()).toMatch(/^[0-9a-f]{32}$/);

    walletdProfiles.save('Attic', `http://${host}`, TOKEN);
    await changeService({ to: 'own', address: `vesh+http://${host}#token=${TOKEN}new` });
    expect(walletdProfiles.load()).toMatchObject([{ name: 'Attic', address: `http://${host}`, bearer: `${TOKEN}new` }]);
  });

  test('a wallet that a pairing link brings is used only if the user wants it', async () => {
    const choice = { to: 'own', address: `vesh+http://${await hostOfComputer()}#wallet=${'ab'.repeat(16)}`, saveAs: '' } as const;
    const before = Object.entries(localStorage);
    for (const decline of [() => pairingQuestion()!(false), lockAppLock]) {
      const declined = changeService(choice);
      decline();
      expect([await declined, Object.entries(localStorage), reload.mock.calls]).toEqual([false, before, []]);
    }

    const accepted = changeService(choice);
    pairingQuestion()!(true);
    expect([await accepted, activeWalletToken(), pairingQuestion()]).toEqual([true, 'ab'.repeat(16), undefined]);
    expect(await changeService(choice)).toBe(true); // it is known here by now
  });

  test('the phone’s own service, typed in, goes on as it was', async () => {
    const url = await ensureEmbedded({ node: 'node.example', tor: true });
    await changeService({ to: 'own', address: url.replace('127.0.0.1', 'localhost'), saveAs: 'typed' });
    expect([serviceInUse(), walletdBase(), embeddedTor(), walletdProfiles.load()]).toEqual(['phone', url, true, []]);
    expect((await phonePlugin('EmbeddedEngine').status()).running).toBe(true);
  });

  test('a damaged pairing link is no address to try: the error would repeat its secrets', async () => {
    const damaged = `vesh+${service.origin}#token=${TOKEN}&wallet=ab`;
    await expect(changeService({ to: 'own', address: damaged })).rejects.toThrow('That code is not a wallet-service pairing code.');
  });

  test('a full list of saved services is told of before anything changes', async () => {
    for (let place = 0; place < 20; place += 1) walletdProfiles.save('', `https://${place}.example`);
    setWalletdBase('https://before.example');
    await expect(changeService({ to: 'own', address: service.href, saveAs: 'new' })).rejects.toThrow('The list is full');
    expect([walletdBase(), reload.mock.calls]).toEqual(['https://before.example', []]);
    await changeService({ to: 'own', address: service.href });
    expect(walletdBase()).toBe(service.href);
  });

  test('what is given up meanwhile changes nothing', async () => {
    const givenUp = new AbortController();
    setWalletdBase('https://before.example');
    const changing = changeService({ to: 'own', address: service.href }, { signal: givenUp.signal });
    givenUp.abort(new Error('Too late.'));
    await expect(changing).rejects.toThrow('Too late.');
    await new Promise((wake) => setTimeout(wake, 100));
    expect([walletdBase(), reload.mock.calls]).toEqual(['https://before.example', []]);
  });
});
