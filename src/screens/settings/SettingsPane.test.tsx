import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { type BrowserWallet, plugBrowserWallet } from '../../connection/browserWallet';
import { createWallet, listWallets } from '../../connection/walletRegistry';
import { activeWalletToken } from '../../connection/walletTokens';
import { setDeviceMnemonic } from '../../custody/accounts';
import { clock } from '../../platform/clock';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { isWatchOnlyWallet, storeViewKey } from '../../stores/watchOnly';
import { SettingsPane } from './SettingsPane';

beforeEach(() => replaceLocks(pageLocks()));
afterEach(() => {
  replaceLocks();
  plugBrowserWallet({ isOn: () => false } as BrowserWallet);
});

const open = () => renderPage(<SettingsPane status={{}} />);
const buttonOf = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent.startsWith(name))!;
const press = (name: string) => happen(() => buttonOf(name).click());
const titles = () => [...document.querySelectorAll('.row > span:first-of-type')].map(({ textContent }) => textContent);

/** A phone whose plugins do what `plugin` says, and nothing else. */
const phone = (kind: string, plugin = {}) =>
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => kind, registerPlugin: () => plugin });

const SECURITY = ['App lock', 'Recovery seed', 'Anonymous sends'];
const WALLET = ['Wallets', 'Contacts'];
const LOOK = ['Accent colour', 'Language'];
const [MERGING, NETWORK, FAST, TOKEN] = ['Automatic consolidation', 'Network privacy', 'Fast sync', 'Access-token field'];
const SERVICE = [MERGING, NETWORK, TOKEN];
const OWN_SERVICE = [MERGING, NETWORK, FAST, TOKEN];
const END = ['Debug logs', 'Signatures', 'About Vesh'];
test.for<[where: string, given: () => void, rows: string[]]>([
  ['a browser', () => {}, [...SECURITY, ...WALLET, 'Wallet tools', ...LOOK, ...SERVICE, ...END]],
  [
    'a wallet that runs in the browser',
    () => plugBrowserWallet({ isOn: () => true } as BrowserWallet),
    [...SECURITY, ...WALLET, 'Wallet tools', ...LOOK, NETWORK, ...END],
  ],
  ['Android', () => phone('android'), [...SECURITY, ...WALLET, ...LOOK, 'Background sync', ...OWN_SERVICE, ...END]],
  ['iOS', () => phone('ios'), [...SECURITY, ...WALLET, ...LOOK, ...OWN_SERVICE, ...END]],
  [
    'a desktop',
    () => vi.stubGlobal('veshDesktop', {}),
    [...SECURITY, ...WALLET, 'Security & backup', 'Wallet node', ...LOOK, ...OWN_SERVICE, 'Debug logs', 'About Vesh'],
  ],
  [
    'a wallet that is only watched',
    () => storeViewKey('ab'.repeat(96)),
    ['App lock', 'View-only wallet', ...WALLET, ...LOOK, ...SERVICE, ...END],
  ],
])('the settings of %s', async ([, given, rows]) => {
  given();
  await open();
  expect(titles()).toEqual(rows);
});

test.for([
  ['Accent colour', 'Green', () => document.querySelector<HTMLElement>('[title="Violet"]')!, 'Violet'],
  ['Automatic consolidation', 'On', () => buttonOf('Turn automatic consolidation off'), 'Off'],
  ['Access-token field', 'Hidden', () => document.querySelector<HTMLElement>('[role="switch"]')!, 'Shown'],
] as const)('%s: the row says at once what its card changed', async ([title, before, control, after]) => {
  await open();
  const summary = () => buttonOf(title).querySelector('.value')!.textContent;
  expect(summary()).toBe(before);
  await press(title);
  await happen(() => control().click());
  expect(summary()).toBe(after);
});

test('open cards follow what another tab changes', async () => {
  const { rerender } = await open();
  for (const title of ['Anonymous sends', 'Accent colour', 'Automatic consolidation']) await press(title);
  localStorage.setItem('accent', 'violet');
  localStorage.setItem('maintenance_enabled', 'off');
  await happen(() => dispatchEvent(new StorageEvent('storage')));
  expect(document.querySelector('.swatch[title="Violet"]')!.getAttribute('aria-pressed')).toBe('true');
  expect(buttonOf('Turn automatic consolidation on')).toBeDefined();
  await rerender(<SettingsPane status={{ private_sends: true }} />);
  expect(buttonOf('Turn anonymous sends off')).toBeDefined();
});

test('whoever stops watching goes on with the first wallet that remains, and loses no key', async () => {
  const [first] = [createWallet(), createWallet()];
  const watched = createWallet();
  storeViewKey('ab'.repeat(96));
  await setDeviceMnemonic('a phrase that no wallet uses any more');
  const reload = vi.fn<() => void>();
  vi.stubGlobal('location', { reload });
  await open();
  await press('Stop watching');
  await happen(() => clock.sleep(700)); // so long it may be a double click
  await press('Remove it');
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
  expect([activeWalletToken(), isWatchOnlyWallet()]).toEqual([first, false]);
  expect(listWallets().map(({ token }) => token)).not.toContain(watched);
  expect(localStorage.getItem('device_mnemonic')).toBe('a phrase that no wallet uses any more');
});

test('background sync that the phone refuses stays off, and says why', async () => {
  phone('android', { configure: async () => {}, enable: () => Promise.reject(new Error('No room.')) });
  await open();
  await press('Background sync');
  await press('Turn background sync on');
  await vi.waitFor(() => expect(document.body.textContent).toContain('No room.'));
  expect(buttonOf('Turn background sync on').disabled).toBe(false);
  expect(localStorage.getItem('bg_sync_enabled')).toBeNull();
});
