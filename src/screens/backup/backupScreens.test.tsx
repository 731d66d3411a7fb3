// What one device writes, another one opens.
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase } from '../../connection/walletdBase';
import { listWallets } from '../../connection/walletRegistry';
import { getDeviceMnemonic, getWalletAccount } from '../../custody/accounts';
import { getDeviceSeed, storeDeviceSeed } from '../../custody/deviceSeeds';
import { deriveFast } from '../../custody/testStorage';
import * as fileExport from '../../platform/fileExport';
import { pageLocks, replaceLocks } from '../../platform/lock';
import * as accountWallets from '../../stores/accountWallets';
import { bringWalletBack } from '../../stores/newWallets';
import { DeviceSeedBackup } from './DeviceSeedBackup';
import { RestoreFromFile } from '../wallets/RestoreFromFile';
import { RestoreSeedBackup } from './RestoreSeedBackup';
import { WalletNotices } from '../home/WalletNotices';

const network = await testNetwork();
const onImported = vi.fn<() => void>();

afterAll(async () => {
  replaceLocks();
});
beforeEach(() => {
  onImported.mockReset();
  replaceLocks(pageLocks());
  deriveFast();
  connect();
});

const connect = () => setWalletdBase(`${network.browser}/daemon`);

async function fill(fields: string, text: string): Promise<void> {
  for (const field of document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(fields)) {
    await happen(() => {
      Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  }
}
const imported = () => happen(() => vi.waitFor(() => expect(onImported).toHaveBeenCalledOnce()));
const submit = () => happen(() => document.querySelector<HTMLButtonElement>('[type=submit]')!.click());
/** Keys are derived, and the service answers, beside the page. */
async function sees(text: string): Promise<void> {
  const isThere = () => document.body.textContent.includes(text);
  for (let waits = 0; waits < 200 && !isThere(); waits += 1) await happen(() => new Promise((wake) => setTimeout(wake, 5)));
  expect(document.body.textContent).toContain(text);
}

/** The text of the file. */
async function backUp(passphrase: string): Promise<string> {
  const write = vi.spyOn(fileExport, 'exportTextFile').mockResolvedValue('downloaded');
  const { rerender } = await renderPage(<DeviceSeedBackup />);
  await sees('Back up your wallet.');
  await fill('[type=password]', passphrase);
  await submit();
  await sees('Backup written.');
  await rerender(<></>);
  return write.mock.calls[0]![2];
}

test('a backup brings back the wallet and its accounts, and a wrong passphrase changes nothing', async () => {
  const { phrase } = new TestWallet('');
  await bringWalletBack(phrase, 0, 'mainnet');
  await accountWallets.addDeviceAccount();
  const backup = await backUp('correct horse');

  localStorage.clear(); // another device
  connect();
  await renderPage(<RestoreFromFile status={undefined} onBack={() => {}} onImported={onImported} />);
  await fill('textarea', backup);
  await fill('[type=password]', 'correct house');
  const before = JSON.stringify(localStorage);
  await submit();
  await sees('Wrong passphrase for this backup file.');
  expect(JSON.stringify(localStorage)).toBe(before);

  await fill('[type=password]', 'correct horse');
  await submit();
  await imported();
  expect(getDeviceMnemonic()).toBe(phrase);
  expect(listWallets().map(({ token }) => getWalletAccount(token))).toEqual([0, 1]);
});

test('a backup has all of the chain scanned when nobody knows how old one of its accounts is', async () => {
  await bringWalletBack(new TestWallet('').phrase, 200, 'mainnet');
  await accountWallets.addDeviceAccount();
  const [first] = listWallets();
  for (const item of [`birthday_${first!.token}`, `birthday_addr_${first!.address}`]) localStorage.removeItem(item);
  expect(JSON.parse(await backUp('correct horse'))).toMatchObject({ birthday: 0, accounts: 1 });
});

test('whoever closes the share sheet need not type the passphrase again', async () => {
  await storeDeviceSeed(new TestWallet('').phrase);
  const share = vi.spyOn(fileExport, 'exportTextFile').mockResolvedValue('cancelled');
  await renderPage(<DeviceSeedBackup />);
  await sees('Back up your wallet.');
  await fill('[type=password]', 'correct horse');
  await submit();
  await happen(() => vi.waitFor(() => expect(share).toHaveBeenCalled()));
  expect(Array.from(document.querySelectorAll<HTMLInputElement>('[type=password]'), ({ value }) => value)).toEqual(Array(2).fill('correct horse'));
});

test('a restore that breaks off leaves the wallet its own key', async () => {
  await bringWalletBack(new TestWallet('').phrase, 0, 'mainnet');
  const backup = await backUp('correct horse');
  const own = new TestWallet('').phrase;
  await storeDeviceSeed(own);
  await renderPage(<RestoreSeedBackup onBack={() => {}} />);
  const file = new File([backup], 'backup.json');
  const picker = document.querySelector('[type=file]')!;
  Object.defineProperty(picker, 'files', { value: [file] });
  await happen(() => picker.dispatchEvent(new Event('change', { bubbles: true })));
  await sees('Selected: backup.json');
  await fill('[type=password]', 'correct horse');

  setWalletdBase('http://127.0.0.1:9'); // nobody is there
  await submit();
  await sees('Cannot reach the wallet daemon.');
  expect(getDeviceSeed()).toBe(own);

  connect();
  await submit();
  await sees('Wallet restored.');
});

test('accounts that could not be added are named, though the wallet has taken the place of the screen', async () => {
  let whileRestoring: string | null = null;
  await bringWalletBack(new TestWallet('').phrase, 0, 'mainnet');
  await accountWallets.addDeviceAccount();
  const backup = await backUp('correct horse');
  localStorage.clear();
  connect();

  const { rerender } = await renderPage(<RestoreFromFile status={undefined} onBack={() => {}} onImported={onImported} />);
  vi.spyOn(accountWallets, 'restoreExtraAccounts').mockImplementation(async () => {
    await rerender(<WalletNotices hasWallet={undefined} />);
    expect(document.querySelector('[role=alert]')).toBeNull();
    whileRestoring = localStorage.getItem('wallets_not_restored');
    return [2, 5];
  });
  await fill('textarea', backup);
  await fill('[type=password]', 'correct horse');
  await submit();
  await imported();
  expect(document.body.textContent).toContain('these linked accounts could not be added: 3, 6.');
  expect(whileRestoring).toBe('[1]'); // what a page would name that ended there
  await happen(() => document.querySelector<HTMLElement>('[role=alert] button')!.click());
  expect(document.querySelector('[role=alert]')).toBeNull();
});
