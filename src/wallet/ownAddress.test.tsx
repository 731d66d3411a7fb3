import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { selectWallet, upsertWallet } from '../connection/walletRegistry';
import { parkStraySeed, resolveDeviceSeed } from '../custody/deviceSeeds';
import { newWalletMnemonic } from '../custody/signer';
import { readKeys } from '../custody/vault';
import { pageLocks, replaceLocks } from '../platform/lock';
import { eraseDevice } from '../stores/eraseDevice';
import { eraseWallet } from '../stores/eraseWallet';
import { isOwnAddress } from './ownAddress';

const A = 'a'.repeat(32);

beforeEach(() => replaceLocks(pageLocks()));
afterEach(() => replaceLocks());

test.for([
  { when: 'its address is checked, and the wallet is removed', ask: isOwnAddress, erase: () => eraseWallet(A) },
  { when: 'its address is checked, and the device is erased', ask: isOwnAddress, erase: eraseDevice },
  { when: 'it is looked for, and the wallet is removed', ask: resolveDeviceSeed, erase: () => eraseWallet(A) },
])('a key stays erased: $when', async ({ ask, erase }) => {
  const { mnemonic, address } = await newWalletMnemonic('mainnet');
  await newWalletMnemonic('mainnet'); // only the last phrase is remembered
  upsertWallet(A, address);
  selectWallet(A);
  await parkStraySeed(A, mnemonic);

  const derive = crypto.subtle.deriveBits.bind(crypto.subtle);
  let goOn = () => {};
  const erased = new Promise<void>((resolve) => (goOn = resolve));
  vi.spyOn(crypto.subtle, 'deriveBits').mockImplementation((...args) => erased.then(() => derive(...args)));
  const asking = ask(address);
  await erase();
  goOn();
  await asking;
  expect([...readKeys()]).toEqual([]);
});
