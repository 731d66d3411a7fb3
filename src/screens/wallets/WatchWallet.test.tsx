import { expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase } from '../../connection/walletdBase';
import { createWallet, listWallets } from '../../connection/walletRegistry';
import { WatchWallet } from './WatchWallet';

const network = await testNetwork();

test('whoever adds a wallet to watch one has no empty wallet in the list', async () => {
  setWalletdBase(`${network.browser}/daemon`);
  const friend = new TestWallet(`${network.browser}/daemon`);
  createWallet(); // "Add separate wallet"
  const { host } = await renderPage(<WatchWallet onBack={vi.fn<() => void>()} />);
  const field = host.querySelector('textarea')!;
  const mailed = friend.fvk.replace(/.{76}/g, '$&\n');
  await happen(() => {
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, mailed); // as if typed
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  const reload = vi.fn<() => void>();
  vi.stubGlobal('location', { reload });
  await happen(async () => {
    host.querySelector<HTMLElement>('[type=submit]')!.click();
    await vi.waitFor(() => expect(reload).toHaveBeenCalled());
  });
  expect(listWallets().map(({ address }) => address)).toEqual([friend.address]);
});
