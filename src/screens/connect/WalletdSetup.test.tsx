import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { ForeignAddressError, WalletdError } from '../../connection/walletdErrors';
import { setDesktopRemoteBase, setWalletdBase } from '../../connection/walletdBase';
import { WalletdSetup } from './WalletdSetup';

const invoke = async (command: string) =>
  command === 'wallet_config' ? { base: 'http://127.0.0.1:8501', wallet_bearer: '', token: '', mode: 'remote' } : { running: false, starting: false };
beforeEach(() => localStorage.clear());
afterEach(() => vi.unstubAllGlobals());

const press = (name: string) =>
  happen(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith(name))!.click());
const DOWN = new WalletdError('No route.', { unreachable: true });

test('a desktop whose remote service is down says so, and leads back to its own', async () => {
  vi.stubGlobal('veshDesktop', { invoke });
  const { host } = await renderPage(<WalletdSetup failure={DOWN} />);
  expect(host.textContent).toContain("The wallet on this computer didn't start");
  await happen(() => setDesktopRemoteBase('https://service.example/daemon'));
  expect(host.textContent).toContain("Can't reach the wallet service");
  expect(host.textContent).not.toContain('this computer');
  await happen(() => import('./ConnectionChooser'));
  await press('Connect to a different wallet service');
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('This computer · public node');
});

test('a service that names somebody else’s address is no service that is merely down', async () => {
  const { host } = await renderPage(<WalletdSetup failure={new ForeignAddressError()} />);
  expect(host.textContent).toContain('an address that is not yours');
  expect(host.textContent).not.toContain('usually comes back');
});

test('over Tor, what does not answer may be Tor itself', async () => {
  setWalletdBase(`http://${'a'.repeat(56)}.onion/daemon`);
  const { host, rerender } = await renderPage(<WalletdSetup failure={DOWN} />);
  expect(host.textContent).toContain('Open the wallet in Tor Browser');
  expect(host.textContent).not.toContain('Nothing for you to run or fix');
  await rerender(<WalletdSetup failure={new WalletdError('Busy.', { httpStatus: 503 })} />);
  expect(host.textContent).toContain('Nothing for you to run or fix');
});
