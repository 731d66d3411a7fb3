// Against the wallet service of the local network.
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../localnet/testNetwork';
import { TestWallet } from '../../localnet/testWallet';
import { type BrowserWallet, plugBrowserWallet } from '../connection/browserWallet';
import { walletdApi } from '../connection/endpoints';
import { setWalletdBase } from '../connection/walletdBase';
import { createWallet, listWallets } from '../connection/walletRegistry';
import { activeWalletToken } from '../connection/walletTokens';
import { tokenBirthday } from '../custody/birthdays';
import { storeDeviceSeed } from '../custody/deviceSeeds';
import { pageLocks, replaceLocks } from '../platform/lock';
import { addWatchOnlyWallet, isWatchOnlyWallet, loadViewKey, removeViewKey, storeViewKey } from './watchOnly';

const network = await testNetwork();
const friend = new TestWallet(`${network.browser}/daemon`);
afterAll(() => replaceLocks());

let before: string;
beforeEach(() => {
  replaceLocks(pageLocks());
  setWalletdBase(`${network.browser}/daemon`);
  before = createWallet();
});

test('a wallet is watched, and becomes the current one', async () => {
  expect(await addWatchOnlyWallet(` ${friend.fvk.toUpperCase()}\n`, 20)).toBe(friend.address);
  const token = activeWalletToken()!;
  expect(token).not.toBe(before);
  expect(listWallets().at(-1)).toMatchObject({ token, address: friend.address, base: `${network.browser}/daemon` });
  expect([loadViewKey(), isWatchOnlyWallet(), tokenBirthday(token)]).toEqual([friend.fvk, true, 20]);
  expect(await walletdApi.status()).toMatchObject({ has_wallet: true, address: friend.address });

  await storeDeviceSeed(friend.phrase, token);
  expect(isWatchOnlyWallet()).toBe(false);
  removeViewKey();
  expect(loadViewKey()).toBe('');
});

test('a page that ends while the service thinks leaves no empty wallet in the list', async () => {
  const { watch } = walletdApi;
  const listed = listWallets();
  vi.spyOn(walletdApi, 'watch').mockImplementation((...asked) => {
    expect([listWallets(), activeWalletToken()]).toEqual([listed, before]);
    return watch(...asked);
  });
  await addWatchOnlyWallet(friend.fvk);
  expect(listWallets()).toHaveLength(listed.length + 1);
});

test('a start that lies ahead of the chain is not believed: the wallet would look empty', async () => {
  const watch = vi.spyOn(walletdApi, 'watch');
  await addWatchOnlyWallet(friend.fvk, 50_000_000);
  expect([watch.mock.calls[0]![1], tokenBirthday(activeWalletToken()!)]).toEqual([0, 0]);
});

test.for([
  { what: 'is none', key: () => 'ab'.repeat(95), reason: 'not a valid view key' },
  { what: 'has a wrong digit', key: () => friend.fvk.replace(/.$/, (digit) => (digit === '0' ? '1' : '0')), reason: 'not a valid view key' },
  { what: 'the service refuses', key: () => friend.fvk, trouble: { status: 503 }, reason: '503' },
  { what: 'the service has an address of its own for', key: () => friend.fvk, foreign: true, reason: 'an address that is not yours' },
  { what: 'the wallet in this browser would have to watch', key: () => friend.fvk, inBrowser: true, reason: 'runs in this browser' },
])('a key that $what changes nothing', async ({ key, trouble, foreign, inBrowser, reason }) => {
  const { control } = network;
  if (trouble) await control('trouble', { route: 'POST /daemon/api/wallet/watch', ...trouble });
  if (foreign) vi.spyOn(walletdApi, 'watch').mockResolvedValue({ address: new TestWallet('').address });
  if (inBrowser) plugBrowserWallet({ isOn: () => true } as BrowserWallet);
  sessionStorage.setItem('parked', 'link');
  const stored = () => Object.entries(localStorage);
  const earlier = stored();

  await expect(addWatchOnlyWallet(key())).rejects.toThrow(reason);
  plugBrowserWallet({ isOn: () => false } as BrowserWallet);
  await control('clear', {});
  expect(stored()).toEqual(earlier);
  expect(sessionStorage.getItem('parked')).toBe('link');
});

test('a viewing key that cannot be kept is refused', () => {
  expect(() => storeViewKey('abc')).toThrow('not a valid view key');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  expect(() => storeViewKey(friend.fvk)).toThrow('No room.');
});
