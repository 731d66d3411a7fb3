import { beforeEach, expect, test, vi } from 'vitest';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { createWallet } from '../../connection/walletRegistry';
import { storeDeviceSeed } from '../../custody/deviceSeeds';
import { ensureSigner } from '../../custody/signer';
import { deriveFast } from '../../custody/testStorage';
import { enableAppLock } from '../../custody/vault';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { RevealSeedCard } from './RevealSeedCard';

let own: TestWallet;
beforeEach(async () => {
  await ensureSigner();
  own = new TestWallet('');
  replaceLocks(pageLocks());
  createWallet();
  deriveFast();
});

const words = () => Array.from(document.querySelectorAll('li'), ({ textContent }) => textContent).join(' ');
const press = (name: string) =>
  happen(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click());
/** Keys are derived beside the page. */
const sees = (text: string) =>
  vi.waitFor(async () => {
    await happen(() => new Promise((wake) => setTimeout(wake, 5)));
    expect(document.body.textContent).toContain(text);
  });

async function typePin(pin: string, then = 'Reveal'): Promise<HTMLInputElement> {
  const field = document.querySelector('input')!;
  await happen(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, pin);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await press(then);
  return field;
}

test('only the PIN brings the phrase up, and it goes when the page is hidden', async () => {
  await storeDeviceSeed(own.phrase);
  await enableAppLock('284107', 'pin');
  await renderPage(<RevealSeedCard expectedAddress={own.address} />);
  await press('Reveal recovery seed…');
  await typePin('111111');
  await sees('Wrong PIN.');
  expect([words(), document.querySelector('input')!.value]).toEqual(['', '']);
  expect((await typePin('284107', 'Cancel')).value).toBe(''); // Firefox would offer to keep it
  await press('Reveal recovery seed…');
  await typePin('284107');
  await sees('Keep this private.');
  expect(words()).toBe(own.phrase);

  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await happen(() => document.dispatchEvent(new Event('visibilitychange')));
  expect(words()).toBe('');
  vi.restoreAllMocks();
  await press('Reveal recovery seed…');
  expect(document.querySelector('input')!.value).toBe('');
});

test('without a lock it asks once more, and says when the key is not here', async () => {
  await renderPage(<RevealSeedCard expectedAddress={own.address} />);
  await press('Reveal recovery seed…');
  await sees('Make sure nobody can see your screen.');
  await press("I'm somewhere private — reveal");
  await sees("This device doesn't hold this wallet's key");

  await storeDeviceSeed(own.phrase);
  await press("I'm somewhere private — reveal");
  await sees('Keep this private.');
  expect(words()).toBe(own.phrase);
});
