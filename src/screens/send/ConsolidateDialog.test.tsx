import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase } from '../../connection/walletdBase';
import { setActiveWalletToken } from '../../connection/walletTokens';
import { getDeviceSeed, storeDeviceSeed } from '../../custody/deviceSeeds';
import { newWalletMnemonic } from '../../custody/signer';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { engineBusy, setEngineBusy } from '../../stores/engineBusy';
import { expectedPasses, highestFee } from '../../wallet/changeNotes';
import { ConsolidateDialog } from './ConsolidateDialog';

const network = await testNetwork();
const { control } = network;
let ann: TestWallet;

beforeEach(async () => {
  replaceLocks(pageLocks());
  setWalletdBase(`${network.browser}/daemon`);
  ann = await new TestWallet(`${network.browser}/daemon`).open();
  setActiveWalletToken(ann.token);
});
afterAll(async () => {
  replaceLocks();
});

const page = () => document.body.textContent ?? '';
const button = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!;
const press = (name: string) => happen(() => button(name).click());
async function until(text: string): Promise<void> {
  while (!page().includes(text)) await happen(() => new Promise((wake) => setTimeout(wake, 20)));
}
const typePhrase = (text: string) =>
  happen(() => {
    const field = document.querySelector('textarea')!;
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
const onDone = vi.fn<() => void>();

let opened = 0;
const dialog = async () => <ConsolidateDialog key={(opened += 1)} status={await ann.status()} onClose={() => {}} onDone={onDone} />;
/** Once everything has settled. */
async function noteCount(): Promise<number | undefined> {
  await control('blocks', { count: 1_000 });
  return (await ann.status()).note_count;
}

test('many notes become one, and one becomes several', async () => {
  await storeDeviceSeed(ann.phrase, ann.token);
  await control('pay', { to: ann.address, amounts: Array<string>(30).fill('100000000') });
  await noteCount();
  const { rerender } = await renderPage(await dialog());
  expect(button('Combine').disabled).toBe(true);
  await press('1');
  expect(page()).toMatch(/costs up to 0\.\d+ VESH in fees.*10 minutes/);
  await press('Combine');
  await until('Notes updated');
  expect(page()).toMatch(/Fee: 0\.\d+ VESH/);
  expect(page()).not.toContain('Open this again');
  await press('Done');
  expect(onDone).toHaveBeenCalledOnce();
  expect(await noteCount()).toBe(1);

  await rerender(await dialog());
  await press('3');
  await press('Add notes');
  await until('Notes updated');
  expect(page()).toContain('Open this again'); // the change has to settle before it can be split
  expect(await noteCount()).toBe(2);
});

test('a device without the key asks for the phrase, and takes no other', async () => {
  await renderPage(await dialog());
  await press('1');
  await press('Combine');
  await until('Enter your recovery phrase once');
  await typePhrase((await newWalletMnemonic('mainnet')).mnemonic);
  await press('Combine');
  await until('That seed belongs to a different wallet.');
  expect(getDeviceSeed()).toBe('');
  await typePhrase(ann.phrase.replaceAll(' ', ',\n'));
  await press('Combine');
  await until('Notes updated');
  expect(getDeviceSeed()).toBe(ann.phrase);
});

test('neither a payment that runs nor another wallet chosen meanwhile is disturbed', async () => {
  await storeDeviceSeed(ann.phrase, ann.token);
  await renderPage(await dialog());
  await press('1');
  setEngineBusy(true);
  await press('Combine');
  await until('Waiting for the previous payment');
  expect(engineBusy()).toBe(true);
  setEngineBusy(false);

  setActiveWalletToken((await new TestWallet(`${network.browser}/daemon`).open()).token);
  await press('Combine');
  await until('The active wallet changed');
  expect(engineBusy()).toBe(false);
});

test('the fee that is announced counts each note once', () => {
  const fees = ['45 to 5', '2 to 1', '1 to 3'].map((change) => {
    const [notes, hold] = change.split(' to ').map(Number);
    return Number(highestFee(notes!, hold!)) / 1e8;
  });
  expect(fees).toEqual([0.728372, 0.037108, 0.037108]);
});

test('how many transactions it will take', () => {
  const passes = { '0 to 1': 1, '1 to 5': 1, '3 to 5': 2, '7 to 5': 2, '10 to 3': 3, '100 to 3': 3, '600 to 1': 12 };
  const found = Object.keys(passes).map((change) => {
    const [notes, hold] = change.split(' to ').map(Number);
    return [change, expectedPasses(notes!, hold!)];
  });
  expect(Object.fromEntries(found)).toEqual(passes);
});
