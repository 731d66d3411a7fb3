import { beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { appLockAfter } from '../../custody/autoLock';
import { biometricUnlockEnabled } from '../../custody/fingerprintLink';
import { getDeviceSeed, storeDeviceSeed } from '../../custody/deviceSeeds';
import { deriveFast } from '../../custody/testStorage';
import { appLockEnabled, appLockKind, enableAppLock, lockAppLock } from '../../custody/vault';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { AppLockSetting } from './AppLockSetting';

const SEED = '5eed'.repeat(16);

beforeEach(() => {
  lockAppLock();
  replaceLocks(pageLocks());
  deriveFast();
});

const open = () => renderPage(<AppLockSetting />);
const buttonOf = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!;
const press = (name: string) => happen(() => buttonOf(name).click());
/** Keys are derived beside the page. */
const sees = (text: string) =>
  vi.waitFor(async () => {
    await happen(() => new Promise((wake) => setTimeout(wake, 5)));
    expect(document.body.textContent).toContain(text);
  });

async function fill(...texts: string[]): Promise<void> {
  for (const [place, text] of texts.entries()) {
    const field = document.querySelectorAll<HTMLInputElement>('input:not([type=checkbox])')[place]!;
    await happen(() => {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  }
}

async function turnOn(kind: 'PIN' | 'Passphrase', secret: string, again = secret): Promise<void> {
  await open();
  await press('Set a PIN or passphrase');
  await press(kind);
  await fill(secret, again);
  await press('Turn on app lock');
}

test.for([
  ['PIN', '28410', '28410', 'Use at least 6 digits.'],
  ['PIN', '284107', '284108', 'The two entries do not match.'],
  ['Passphrase', 'horses!', 'horses!', 'Use at least 8 characters.'],
  ['Passphrase', 'horses!!', 'horses!?', 'The two entries do not match.'],
] as const)('the %s "%s", then "%s", is refused', async ([kind, secret, again, reason]) => {
  await storeDeviceSeed(SEED);
  await turnOn(kind, secret, again);
  await sees(reason);
  expect(appLockEnabled()).toBe(false);
});

test('a device without a key has nothing to lock', async () => {
  await turnOn('PIN', '284107');
  await sees('There is no key on this device to lock yet.');
  expect(appLockEnabled()).toBe(false);
});

test('full storage is said to be full, and the key stays as it was', async () => {
  await storeDeviceSeed(SEED);
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException("Failed to execute 'setItem' on 'Storage'", 'QuotaExceededError');
  });
  await turnOn('PIN', '284107');
  await sees('free up space and try again');
  expect([appLockEnabled(), getDeviceSeed()]).toEqual([false, SEED]);
});

test('only its own secret turns the lock off', async () => {
  const onSubmit = vi.fn<() => void>(); // Firefox would offer to keep the secret
  document.body.addEventListener('submit', onSubmit, { once: true });
  await storeDeviceSeed(SEED);
  await turnOn('Passphrase', 'correct horse');
  await sees('the app asks for your passphrase');
  expect([appLockEnabled(), appLockKind()]).toEqual([true, 'passphrase']);
  await press('Turn off app lock');
  await fill('correct house');
  await press('Turn off app lock');
  await sees('That passphrase does not unlock this device.');
  expect(appLockEnabled()).toBe(true);
  await fill('correct horse');
  const field = document.querySelector('input')!;
  await press('Turn off app lock');
  await sees('Set a PIN or passphrase');
  expect([appLockEnabled(), getDeviceSeed()]).toEqual([false, SEED]);
  expect([field.value, onSubmit.mock.calls.length]).toEqual(['', 0]);
});

test('what was typed before a Cancel is there again, and no browser saw it go', async () => {
  await open();
  await press('Set a PIN or passphrase');
  await fill('284107');
  const field = document.querySelector('input')!;
  await press('Cancel');
  expect(field.value).toBe('');
  await press('Set a PIN or passphrase');
  expect(document.querySelector('input')!.value).toBe('284107');
});

/** A phone that recognises everybody. The app asks for its reader once. */
const reader = {
  isAvailable: async () => ({ isAvailable: true }),
  verifyIdentity: async () => {},
  setCredentials: async () => {},
  deleteCredentials: async () => {},
};
const onPhone = () =>
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => 'android', registerPlugin: () => reader });

test('the fingerprint goes with the lock', async () => {
  onPhone();
  await storeDeviceSeed(SEED);
  await turnOn('PIN', '284107');
  await sees('Fingerprint unlock is on.');
  await press('Turn off app lock');
  await fill('284107');
  await press('Turn off app lock');
  await sees('Set a PIN or passphrase');
  expect(biometricUnlockEnabled()).toBe(false);
});

test('the lock is on though the phone could not keep the PIN for the fingerprint', async () => {
  onPhone();
  vi.spyOn(reader, 'setCredentials').mockRejectedValue(new Error('No room.'));
  await storeDeviceSeed(SEED);
  await turnOn('PIN', '284107');
  await sees('Open the app with a fingerprint instead of typing your PIN.');
  expect(appLockEnabled()).toBe(true);
});

test.for([
  ['0', 0, 'Saved: locks after 0 s.'],
  ['86400', 86_400, 'Saved: locks after 86400 s.'],
  [' ', undefined, 'Saved: the default, 90 s in the background.'],
  ['86401', 45, 'Enter whole seconds from 0 to 86400'],
  ['1.5', 45, 'Enter whole seconds from 0 to 86400'],
  ['-1', 45, 'Enter whole seconds from 0 to 86400'],
  ['45', 45, 'Locks when the app has been in the background'], // as it is already
] as const)('a delay of "%s" s', async ([text, seconds, answer]) => {
  localStorage.setItem('app_lock_after_s', '45');
  await storeDeviceSeed(SEED);
  await enableAppLock('284107', 'pin');
  await open();
  await fill(text);
  expect(buttonOf('Save').disabled).toBe(seconds === 45);
  await press('Save');
  await sees(answer);
  expect(appLockAfter()).toBe(seconds);
});
