// On a phone, against the local network.
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../../../localnet/shell/page';
import { testNetwork } from '../../../localnet/testNetwork';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase, setWalletdBearer, walletdBase, walletdBearer } from '../../connection/walletdBase';
import { replaceClock } from '../../platform/clock';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { phonePlugin } from '../../platform/phoneShell';
import { settings } from '../../platform/settings';
import { TestClock } from '../../platform/testClock';
import { setAccessTokenFieldShown } from '../../stores/accessTokenField';
import { setEngineBusy } from '../../stores/engineBusy';
import { ensureEmbedded, stopEmbedded } from '../../stores/phoneService';
import { embeddedChosen, embeddedTor } from '../../connection/phoneServiceSettings';
import { walletdProfiles } from '../../stores/profiles';
import { NetworkPrivacyCard } from './NetworkPrivacyCard';

/**
 * Takes the place of the page's reload. A call to it marks a completed switch, and no call means
 * the old service was kept.
 */
const reload = vi.fn<() => void>();
/**
 * Started once and shared by all tests here, so the hooks below reset the page's side around each
 * one.
 */
const network = await testNetwork();
beforeEach(() => {
  localStorage.clear();
  replaceLocks(pageLocks());
  installBridge('android', network.android);
  vi.stubGlobal('location', { origin: network.android, reload });
  // Changed in place, so that modules already holding `settings` see the test's addresses. The
  // onion address points at port 1 of this machine, where no service is expected, so an attempt
  // over Tor fails.
  Object.assign(settings, { walletService: `${network.android}/daemon`, onionService: 'http://127.0.0.1:1/daemon' });
  reload.mockClear();
});
afterEach(async () => {
  // Comes before the phone host is removed, so that the engine can still be reached. One left
  // running would carry over into the next test.
  await stopEmbedded();
  globalThis.veshPhone = undefined;
});

/**
 * Compares only the start, because a button may carry further text after its title.
 */
const buttonOf = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent!.startsWith(name))!;
const press = (name: string) => happen(() => buttonOf(name).click());
const sees = (text: string) =>
  vi.waitFor(async () => {
    // Lets 5 ms of real time pass inside `happen` on each try, so that pending React updates are
    // drawn before the text is read.
    await happen(() => new Promise((wake) => setTimeout(wake, 5)));
    expect(document.body.textContent).toContain(text);
  });

async function toOwnService(...texts: string[]): Promise<void> {
  // Makes the token field appear; without it the second text would have no input to go to. The
  // texts fill the inputs in page order: address first, then token.
  setAccessTokenFieldShown(true);
  await press('My own wallet service');
  for (const [place, text] of texts.entries()) {
    const field = document.querySelectorAll('input')[place]!;
    await happen(() => {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  }
  await press('Connect');
}

/** The wallet uses the phone's own service, over Tor. */
const onPhone = () => ensureEmbedded({ node: 'node.example', tor: true });

/**
 * Asks the engine itself, not the wallet's stored settings, so the tests can tell whether the two
 * agree.
 */
const isRunning = async () => (await phonePlugin('EmbeddedEngine').status()).running;

test('from the phone to a service of one’s own', async () => {
  await onPhone();
  await renderPage(<NetworkPrivacyCard />);
  const service = `${network.browser}/daemon`;
  // The spaces and the trailing slash are there on purpose: the address and the token are expected
  // back without them.
  await toOwnService(` ${service}/ `, ' secret ');
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
  expect([walletdBase(), walletdBearer(), embeddedChosen(), embeddedTor()]).toEqual([service, 'secret', false, false]);
  // The saved name is the host with its port, which keeps two services on one machine apart.
  expect(walletdProfiles.load()).toMatchObject([{ name: new URL(service).host, address: service, bearer: 'secret' }]);
  expect(await isRunning()).toBe(false);
});

test('what does not answer leaves the phone’s service at work, over Tor', async () => {
  // Kept for comparison: after two failed attempts the wallet must still point at this very
  // address.
  const url = await onPhone();
  await renderPage(<NetworkPrivacyCard />);
  await toOwnService('127.0.0.1:1', 'secret');
  await sees('Could not reach a wallet service.');
  // A second attempt has to clear the first one's error, which is checked once the Tor help has
  // appeared.
  await press('Over Tor');
  await sees('Tor needs Orbot');
  expect(document.body.textContent).not.toContain('Could not reach');
  expect([walletdBase(), walletdBearer(), embeddedChosen(), embeddedTor()]).toEqual([url, '', true, true]);
  expect([await isRunning(), walletdProfiles.load(), reload.mock.calls]).toEqual([true, [], []]);
});

test('without an address nothing is tried', async () => {
  await renderPage(<NetworkPrivacyCard />);
  // Two blanks count as no address, and nothing may be written to storage.
  await toOwnService('  ');
  await sees('Enter a wallet-service address');
  expect(localStorage.getItem('walletd_base')).toBe(null);
});

test('an engine that starts after 20 s comes too late', async () => {
  const clock = new TestClock();
  // Brings the usual clock back even when the test fails.
  onTestFinished(() => replaceClock());
  // This delay runs in real time, while the 20 s limit runs on the test clock. The limit can
  // therefore pass while the start is still under way.
  await network.control('trouble', { route: 'EmbeddedEngine.start', delayMs: 100 });
  setWalletdBase('https://service.example');
  setWalletdBearer('secret');
  await renderPage(<NetworkPrivacyCard />);
  await press('Run on this phone');
  await press('Start on this phone');
  // One millisecond short of the limit the attempt still holds the other buttons disabled; the
  // next one ends it.
  await happen(() => clock.pass(19_999));
  expect(buttonOf('Public service').disabled).toBe(true);
  await happen(() => clock.pass(1));
  // Outlasts the 100 ms delay, so the late engine has had time to start and the check below shows
  // that it was stopped again.
  await happen(() => new Promise((wake) => setTimeout(wake, 150)));
  await vi.waitFor(async () => expect(await isRunning()).toBe(false));
  await sees('That did not start within 20 seconds.');
  expect([walletdBase(), walletdBearer(), embeddedChosen(), reload.mock.calls]).toEqual(['https://service.example', 'secret', false, []]);
});

test('a payment under way keeps its service until it has ended', async () => {
  const clock = new TestClock();
  onTestFinished(() => replaceClock());
  setWalletdBase('https://service.example');
  await renderPage(<NetworkPrivacyCard />);
  setEngineBusy(true);
  await press('Public service');
  // A whole minute goes by with the payment still running: the switch neither happens nor gives
  // up.
  await happen(() => clock.pass(60_000));
  expect([walletdBase(), reload.mock.calls]).toEqual(['https://service.example', []]);
  setEngineBusy(false);
  // Gives the waiting switch a second of test time to notice that the payment has ended.
  await happen(() => clock.pass(1_000));
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
  expect(walletdBase()).toBe(`${network.android}/daemon`);
});
