/*
 * Mounts the pinger under a test clock and reads from a stubbed fetch which wallet tokens the
 * service gets to hear. The setup leaves one wallet as the previous one and another in use. The
 * first test follows the rhythm of the pings; the table then breaks one condition per row and
 * expects silence.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderPage } from '../../tools/renderPage';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { type BrowserWallet, plugBrowserWallet } from './browserWallet';
import { PreviousWalletPinger } from './previousWalletPing';
import { setWalletdBase } from './walletdBase';
import { createWallet, removeWallet, selectWallet, upsertWallet } from './walletRegistry';

const SERVICE = 'https://service.example/daemon';

let time: TestClock;
let asked: string[];
let previous: string;
beforeEach(() => {
  time = new TestClock();
  asked = [];
  vi.stubGlobal('fetch', async (_url: string, { headers }: { headers: Record<string, string> }) => {
    asked.push(new Headers(headers).get('X-Wallet-Token')!);
    return new Response('{}');
  });
  setWalletdBase(SERVICE);
  previous = createWallet();
  // The base ends in a slash that SERVICE lacks; the pinger compares the two through
  // normalizeBase.
  upsertWallet(previous, 'vesh:previous', `${SERVICE}/`);
  selectWallet(createWallet(false));
});
afterEach(() => {
  replaceClock();
  // One that is off takes the place of the wallet that the last row plugs in.
  plugBrowserWallet({ isOn: () => false } as BrowserWallet);
});

test('the wallet before the last switch is asked for every two minutes, while the wallet is open', async () => {
  const { rerender } = await renderPage(<PreviousWalletPinger />);
  await time.pass(7_999);
  expect(asked).toEqual([]);
  await time.pass(1);
  expect(asked).toEqual([previous]);
  await time.pass(120_000);
  expect(asked).toEqual([previous, previous]);
  // Rendering something else unmounts the pinger, whose cleanup aborts the schedule; 240,000 ms
  // would otherwise bring two more pings.
  await rerender(<p />);
  await time.pass(240_000);
  expect(asked).toHaveLength(2);
});

test.for<[when: string, given: () => unknown]>([
  ['it lives on another service', () => setWalletdBase('https://other.example')],
  ['it is in use again', () => localStorage.setItem('wallet_token', previous)],
  ['it was removed', () => removeWallet(previous)],
  ['nobody looks', () => vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)],
  ['the wallet runs in this browser', () => plugBrowserWallet({ isOn: () => true } as BrowserWallet)],
])('nobody hears of it when %s', async ([, given]) => {
  given();
  await renderPage(<PreviousWalletPinger />);
  // Long enough for the pings due at 8,000 and 128,000 ms.
  await time.pass(200_000);
  expect(asked).toEqual([]);
});
