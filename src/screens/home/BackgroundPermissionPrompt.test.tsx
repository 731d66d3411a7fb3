import { beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { setActiveWalletToken } from '../../connection/walletTokens';
import { setBackupPending } from '../../custody/backupPending';
import { BackgroundPermissionPrompt } from './BackgroundPermissionPrompt';

const TOKEN = 'a'.repeat(32);
const battery = { openSettings: async () => ({ opened: true }) };
const phone = (kind: string) =>
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => kind, registerPlugin: () => battery });

/** A wallet on an Android phone that runs the wallet service itself. */
beforeEach(() => {
  phone('android');
  localStorage.setItem('wallet_service_embedded', '1');
  setActiveWalletToken(TOKEN);
  localStorage.setItem(`status_cache_${TOKEN}`, JSON.stringify({ has_wallet: true, address: 'vesh:one' }));
});

/** The wallet is opened once more. */
async function asks(): Promise<boolean> {
  const { rerender } = await renderPage(<BackgroundPermissionPrompt />);
  const isAsked = document.querySelector('[role="dialog"]') !== null;
  await rerender(<p />);
  return isAsked;
}
const press = (name: string) =>
  happen(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click());

test.for<[when: string, given: () => void, asked: boolean]>([
  ['the phone runs the wallet', () => {}, true],
  ['another service does', () => localStorage.removeItem('wallet_service_embedded'), false],
  ['it is an iPhone', () => phone('ios'), false],
  ['there was no wallet when the app started', () => localStorage.removeItem(`status_cache_${TOKEN}`), false],
  ['its phrase is still to be written down', () => setBackupPending(TOKEN, 'vesh:one'), false],
])('when %s', async ([, given, asked]) => {
  given();
  expect(await asks()).toBe(asked);
});

test.for([
  ['Not now', true],
  ['Allow', false],
  ["Don't ask again", false],
] as const)('after "%s"', async ([answer, askedAgain]) => {
  const { host } = await renderPage(<BackgroundPermissionPrompt />);
  await press(answer);
  expect([host.textContent, document.querySelector('[role="dialog"]')]).toEqual(['', null]);
  expect(await asks()).toBe(askedAgain);
});

test.for([
  ['has no such screen', async () => ({ opened: false })],
  ['does not know the question', () => Promise.reject(new Error('Not implemented.'))],
] as const)('a phone that %s says so', async ([, openSettings]) => {
  vi.spyOn(battery, 'openSettings').mockImplementation(openSettings);
  await renderPage(<BackgroundPermissionPrompt />);
  await press('Allow');
  expect(document.body.textContent).toContain('This phone has no battery-optimisation screen.');
});
