// Against the wallet service of the local network.
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { walletdApi } from '../../connection/endpoints';
import { cacheStatus } from '../../connection/statusCache';
import { setWalletdBase } from '../../connection/walletdBase';
import { createWallet } from '../../connection/walletRegistry';
import { getWalletAccount } from '../../custody/accounts';
import { setBirthday, walletBirthday } from '../../custody/birthdays';
import { getDeviceSeed } from '../../custody/deviceSeeds';
import { accountAddress, accountSeedHex } from '../../custody/signer';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { reconnectWallet } from './reconnectWallet';

const whole = { date: '', height: '' };
const network = await testNetwork();
beforeAll(async () => {
  await network.control('blocks', { count: 30 });
});

let own: TestWallet;
let token: string;
beforeEach(() => {
  own = new TestWallet('');
  replaceLocks(pageLocks());
  setWalletdBase(`${network.browser}/daemon`);
  token = createWallet();
});

const remember = (address: string) => cacheStatus({ has_wallet: true, address });

test('the phrase of a known wallet brings back the account that it is', async () => {
  const address = await accountAddress(own.phrase, 'mainnet', 3);
  remember(address);
  setBirthday(12, address);
  await reconnectWallet(own.phrase, { ...whole, height: '20' });
  expect(await walletdApi.status()).toMatchObject({ has_wallet: true, address });
  expect([getDeviceSeed(), getWalletAccount(token), walletBirthday()]).toEqual([await accountSeedHex(own.phrase, 3), 3, 12]);
});

test('without any memory of the wallet, the phrase alone says which it is', async () => {
  await reconnectWallet(own.phrase, { ...whole, height: '20' });
  expect(await walletdApi.status()).toMatchObject({ has_wallet: true, address: own.address });
  expect([getDeviceSeed(), getWalletAccount(token), walletBirthday()]).toEqual([own.phrase, 0, 20]);
});

test.for([
  { what: 'a phrase of another wallet', known: () => new TestWallet('').address, reason: 'belongs to a different wallet' },
  { what: 'no phrase', seed: 'twelve words', reason: "doesn't look like a recovery phrase" },
  { what: 'a start above the tip', start: { date: '', height: '9999' }, reason: 'ahead of the chain' },
])('$what changes nothing', async ({ known, seed, start = whole, reason }) => {
  if (known) remember(known());
  const watch = vi.spyOn(walletdApi, 'watch');
  await expect(reconnectWallet(seed ?? own.phrase, start)).rejects.toThrow(reason);
  expect([getDeviceSeed(), watch.mock.calls]).toEqual(['', []]);
});

test('a service that names a stranger’s address is not believed, and the right key stays', async () => {
  remember(own.address);
  vi.spyOn(walletdApi, 'watch').mockResolvedValue({ address: new TestWallet('').address });
  await expect(reconnectWallet(own.phrase, whole)).rejects.toThrow('an address that is not yours');
  expect(getDeviceSeed()).toBe(own.phrase);
});
