import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { listWallets, selectWallet, upsertWallet } from '../../connection/walletRegistry';
import { clock } from '../../platform/clock';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { storeViewKey } from '../../stores/watchOnly';
import { StopWatching } from './StopWatching';

const WATCHED = 'a'.repeat(32);
const OWN = 'b'.repeat(32);

test('removes the wallet that it was opened for, whichever another tab has chosen since', async () => {
  replaceLocks(pageLocks());
  const reload = vi.fn<() => void>();
  vi.stubGlobal('location', { reload });
  for (const token of [WATCHED, OWN]) upsertWallet(token);
  storeViewKey('ab'.repeat(96), WATCHED);
  selectWallet(WATCHED);
  const { host } = await renderPage(<StopWatching />);
  const press = () => happen(() => host.querySelector('button')!.click());
  await press();
  selectWallet(OWN);
  await press(); // a double click, before anybody can have read what it does
  expect(listWallets()).toHaveLength(2);
  await happen(() => clock.sleep(700));
  await press();
  await vi.waitFor(() => expect(reload).toHaveBeenCalled());
  expect(listWallets().map(({ token }) => token)).toEqual([OWN]);
  replaceLocks();
});
