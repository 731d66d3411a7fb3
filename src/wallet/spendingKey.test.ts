import { expect, test, vi } from 'vitest';
import { setActiveWalletToken } from '../connection/walletTokens';
import { storeDeviceSeed } from '../custody/deviceSeeds';
import { newWalletMnemonic } from '../custody/signer';
import { deriveFast, TestStorage } from '../custody/testStorage';
import { enableAppLock, lockAppLock } from '../custody/vault';
import { pageLocks, replaceLocks } from '../platform/lock';
import { spendingKey } from './spendingKey';

test('a phrase that is typed for a payment does not lie in the clear when the app locks itself meanwhile', async () => {
  const storage = new TestStorage();
  vi.stubGlobal('localStorage', storage);
  replaceLocks(pageLocks());
  deriveFast();
  await storeDeviceSeed('5eed'.repeat(16), 'another');
  await enableAppLock('284107', 'pin');
  const token = 'a'.repeat(32);
  setActiveWalletToken(token);
  const { mnemonic, address } = await newWalletMnemonic('mainnet');
  const asking = spendingKey({ token, address, network: 'mainnet' }, mnemonic, { needed: 'send.needSeed', wrong: 'send.wrongSeed' });
  lockAppLock();
  expect(await asking).toBe(mnemonic);
  expect(JSON.stringify(storage.items)).not.toContain(mnemonic);
});
