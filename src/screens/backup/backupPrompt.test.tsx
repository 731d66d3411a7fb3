import { afterAll, expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase } from '../../connection/walletdBase';
import { listWallets } from '../../connection/walletRegistry';
import { ensureWalletToken } from '../../connection/walletTokens';
import { storeDeviceSeed } from '../../custody/deviceSeeds';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { useBackupPrompt } from './backupPrompt';

const network = await testNetwork();
afterAll(() => replaceLocks());

function Home({ isMissing }: { isMissing: boolean }) {
  useBackupPrompt(isMissing);
  return null;
}

test('an import that broke off is finished once the service answers, where it did not at the start', async () => {
  replaceLocks(pageLocks());
  setWalletdBase(`${network.browser}/daemon`);
  const { phrase, address } = new TestWallet('');
  await storeDeviceSeed(phrase, ensureWalletToken());
  await network.control('trouble', { route: '/status', status: 503, body: { error: 'Busy.' }, times: 1_000 });
  const asked = vi.spyOn(globalThis, 'fetch');
  const { rerender } = await renderPage(<Home isMissing={false} />);
  await happen(() => vi.waitFor(() => expect(asked.mock.settledResults).toMatchObject([{ type: 'fulfilled' }])));
  await network.control('clear', {});
  await rerender(<Home isMissing />);
  await happen(() => vi.waitFor(() => expect(listWallets()).toMatchObject([{ address }])));
});
