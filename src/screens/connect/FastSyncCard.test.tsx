import { beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import type { WalletConfig } from '../../platform/desktopHostMessages';
import { pageLocks, replaceLocks } from '../../platform/lock';
import {
  embeddedChainFilesUrl,
  embeddedFastSync,
  type FastSyncSetting,
  setEmbeddedChosen,
  setEmbeddedTor,
} from '../../connection/phoneServiceSettings';
import { FastSyncCard, whenFastSync } from './FastSyncCard';

const OWN = 'https://files.example';

beforeEach(() => {
  localStorage.clear();
  replaceLocks(pageLocks());
});

/**
 * Matches the full text and gives undefined when there is no such button, which the first test
 * uses to check that a button is absent.
 */
const buttonOf = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name);
const press = (name: string) => happen(() => buttonOf(name)!.click());
const fastSync = () => document.querySelector<HTMLInputElement>('input[role=switch]')!;
const turn = () => happen(() => fastSync().click());
const type = (url: string) =>
  happen(() => {
    const field = document.querySelector<HTMLInputElement>('input:not([role])')!;
    // React tracks the value through a property on the input itself. Going through the prototype's
    // setter bypasses that, so React sees a change when the event arrives; a plain assignment
    // would leave `onChange` uncalled.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, url);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });

/** A host that takes every setting. */
function onDesktop(config: Partial<WalletConfig>) {
  const invoke = vi.fn<(command: string, args?: FastSyncSetting) => Promise<object>>(async (command, args) => {
    // Written into the same object the reply is built from, so this reply and later ones already
    // carry the new setting.
    if (command === 'set_fast_sync') Object.assign(config, { fast_sync: args!.on, chain_files_url: args!.url });
    // `config` is spread last, so a test's values win, and a field the test leaves out, such as
    // `fast_sync`, is missing from the reply too.
    return { base: 'http://127.0.0.1:8501', wallet_bearer: '', token: '', ...config };
  });
  vi.stubGlobal('veshDesktop', { invoke });
  return invoke;
}

function onPhone(engine = {}): void {
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => 'android', registerPlugin: () => engine });
}

test.for([
  ['remote', '', 'They see your IP'],
  ['remote', OWN, 'from this address'],
  ['custom', '', 'Not used with your own node'],
  ['custom', OWN, 'from this address'],
  ['local', OWN, 'Not used with your own node'],
] as const)('with a %s node and the address "%s"', async ([mode, url, hint]) => {
  onDesktop({ mode, fast_sync: true, chain_files_url: url });
  const { host } = await renderPage(<FastSyncCard />);
  expect(host.textContent).toContain(hint);
  expect(buttonOf('Use default address') !== undefined).toBe(url !== '');
});

test('a host that does not offer it shows it as on, and nothing can be changed', async () => {
  // Without `fast_sync` in the reply the form counts as unavailable, yet the switch falls back to
  // on.
  onDesktop({ mode: 'remote' });
  await renderPage(<FastSyncCard />);
  expect(fastSync().checked).toBe(true);
  expect([...document.querySelectorAll<HTMLInputElement>('input, button')].every(({ disabled }) => disabled)).toBe(true);
});

test('the host is given a sound address, or "" for the default', async () => {
  const invoke = onDesktop({ mode: 'remote', fast_sync: true, chain_files_url: OWN });
  const { host } = await renderPage(<FastSyncCard />);
  await type('files.example');
  expect(host.textContent).toContain('Enter an https:// address.');
  expect(buttonOf('Apply')!.disabled).toBe(true);
  // The field then shows the full default address, but its normalized form is '', and that is what
  // reaches the host.
  await press('Use default address');
  await press('Apply');
  expect(invoke).toHaveBeenLastCalledWith('set_fast_sync', { on: true, url: '' });
  expect(host.textContent).toContain('Applied.');
  expect(buttonOf('Apply')!.disabled).toBe(true);
  // The last check reads the cached config outside any component, so it also proves that the cache
  // follows an applied change.
  await turn();
  await press('Apply');
  expect(whenFastSync('in effect', 'off')).toBe('off');
});

test('over Tor it is off, whatever is stored', async () => {
  onPhone();
  setEmbeddedTor(true);
  const { host } = await renderPage(<FastSyncCard />);
  expect([fastSync().checked, fastSync().disabled, whenFastSync('in effect', 'off')]).toEqual([false, true, 'off']);
  expect(host.textContent).toContain('Off over Tor.');
});

test('while the phone’s service is not in use, the setting is kept for it', async () => {
  onPhone();
  const { host } = await renderPage(<FastSyncCard />);
  // The trailing slash is dropped before storing, hence the bare `OWN` expected below.
  await type(`${OWN}/`);
  await press('Apply');
  expect(host.textContent).toContain('Saved.');
  expect([embeddedFastSync(), embeddedChainFilesUrl()]).toEqual([true, OWN]);
});

test('when the phone’s service does not start with it, the old setting stays', async () => {
  // Only the first start fails. The second call is the return to the old setting, and the third
  // belongs to the second press of Apply.
  const start = vi.fn<() => Promise<{ port: number }>>().mockRejectedValueOnce(new Error('No room.')).mockResolvedValue({ port: 45_000 });
  const status = async () => ({ running: false, port: 0 });
  const nothing = async () => {};
  onPhone({ start, status, stop: nothing, setDebugLogs: nothing });
  setEmbeddedChosen(true);
  const { host } = await renderPage(<FastSyncCard />);
  await turn();
  await press('Apply');
  await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(2)); // and runs as before
  expect(host.textContent).toContain('Could not apply it: No room.');
  expect(embeddedFastSync()).toBe(true);
  // The switch is not turned again: a failed attempt keeps the edit, so pressing Apply repeats the
  // same change.
  await press('Apply');
  await vi.waitFor(() => expect(localStorage.getItem('walletd_base')).toBe('http://127.0.0.1:45000'));
  expect(embeddedFastSync()).toBe(false);
});
