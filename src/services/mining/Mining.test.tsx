// The mining page with the simulated desktop.
import { afterAll, beforeEach, expect, test } from 'vitest';
import { installBridge } from '../../../localnet/shell/page';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { cacheStatus } from '../../connection/statusCache';
import { desktopServices } from '../../stores/desktopServices';
import { Mining } from './Mining';

const network = await testNetwork();
const [ann, stranger] = [new TestWallet(''), new TestWallet('')];
beforeEach(() => {
  installBridge('desktop', network.desktop);
  localStorage.setItem('wallet_token', ann.token);
  localStorage.setItem(`device_seed_${ann.token}`, ann.phrase);
});
afterAll(() => {
  globalThis.veshDesktop = undefined;
});

const text = () => document.body.textContent;
async function until(holds: () => unknown): Promise<void> {
  for (let tries = 0; tries < 300 && !holds(); tries += 1) {
    await happen(() => new Promise((resolve) => setTimeout(resolve, 30)));
  }
}
async function shows(part: string): Promise<void> {
  await until(() => text().includes(part));
  expect(text()).toContain(part);
}
/** Once it can be pressed: the page may show it while what led there still comes to its end. */
async function press(name: string): Promise<void> {
  const button = () => [...document.querySelectorAll('button')].find(({ textContent, disabled }) => textContent === name && !disabled);
  await until(button);
  await happen(() => button()!.click());
}
const fields = () => [...document.querySelectorAll('textarea, input')].map((field) => (field as HTMLInputElement).value);

test('opened again, it knows what the bridge runs with, and starts it so the next time', async () => {
  const nodes = { veshMode: 'custom', veshNodeAddr: '10.0.0.2:16110', kaspaMode: 'custom', kaspaNodeAddr: '10.0.0.3:16110' } as const;
  const kaspaPayout = `kaspa:${'q'.repeat(61)}`;
  await desktopServices.install({ vesh: false, bridge: true, kaspa: false });
  await desktopServices.startDual({ stratumPort: 5_556, minShareDiff: 64, veshPayout: ann.address, kaspaPayout, ...nodes });
  await network.control('offerUpdates', {});
  await renderPage(<Mining />);
  for (const part of ['Port 5556 open', nodes.veshNodeAddr, nodes.kaspaNodeAddr, 'Update mining software']) await shows(part);
  expect(document.querySelector('[role="status"]')!.textContent).toBe('Listening');
  await press('Stop mining');
  await shows('Start mining');
  await press('Start mining');
  expect(fields()).toEqual(expect.arrayContaining([kaspaPayout, nodes.veshNodeAddr, nodes.kaspaNodeAddr]));
});

test("an address that is not this wallet's is not mined to", async () => {
  cacheStatus({ has_wallet: true, address: stranger.address }, ann.token);
  await renderPage(<Mining />);
  await shows('it names an address that is not yours');
  await press('Start mining');
  expect(fields()).not.toContain(stranger.address);
});
