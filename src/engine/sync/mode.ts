// Whether the wallet runs in this browser. The first page loads this much; the rest comes when the wallet is first asked.
import type { BrowserWallet } from '../../connection/browserWallet';
import { ageMs, clock } from '../../platform/clock';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { isOpenNetwork } from '../../platform/privacyMode';
import { settings } from '../../platform/settings';
import { getStored, isRefused, onStoredChange, setStored } from '../../platform/storage';
import { engineIdle } from '../../stores/engineBusy';
import type { Driver } from './driver';
import type { FindPlace } from './proofs';
import { storeSetting } from './storeSetting';

const ON_KEY = 'wallet_browser_engine';
const RELOADED_KEY = 'browser_coi_reload_at';
const RELOAD_AGAIN_MS = 86_400_000;
const LONGEST_REPLY_MS = 3_000;

let driver: Driver | undefined;
let placeOf: FindPlace = async () => undefined;

/** Of an explorer: the gateway does not say which block holds a payment. */
export function plugPlaces(find: FindPlace): void {
  placeOf = find;
}

async function load(): Promise<Driver> {
  const module = await import('./driver');
  if (!driver) {
    driver = new module.Driver();
    onStoredChange(() => void endIfLeft());
  }
  return driver;
}

/** Another tab may have left for Tor: nothing may go out in the clear then, but a payment under way is not cut off. */
async function endIfLeft(): Promise<void> {
  if (walletInBrowser.isOn()) return;
  await engineIdle();
  if (!walletInBrowser.isOn()) driver?.stop();
}

export const walletInBrowser: BrowserWallet = {
  isOn: () => getStored(ON_KEY) === '1',
  canRun,
  async setOn(on) {
    storeSetting(ON_KEY, on);
    await shareMemory(on);
  },
  stop: () => driver?.stop(),

  status: async (...asked) => (await load()).status(...asked),
  watch: async (...asked) => (await load()).watch(...asked),
  setPrivateSends: async (...asked) => (await load()).setPrivateSends(...asked),
  rescan: async (...asked) => (await load()).rescan(...asked),
  history: async (...asked) => (await load()).history(...asked),
  prepare: async (...asked) => (await load()).prepare(...asked),
  submit: async (...asked) => (await load()).submit(...asked),
  proofs: async (...asked) => (await load()).proofs(...asked),
  checkProof: async (proof, walletToken) => (await load()).checkProof(proof, placeOf, walletToken),
};

function canRun(): boolean {
  const isWebPage = !isDesktop() && !isPhoneApp();
  const hasParts = 'Worker' in globalThis && 'WebAssembly' in globalThis && 'indexedDB' in globalThis;
  return isWebPage && settings.chainGateway !== '' && settings.networkKey !== '' && hasParts && isOpenNetwork();
}

/**
 * Threads may share memory only on a page that came with certain headers, which the service worker adds when it is asked
 * to. Gives whether the next page will have them.
 */
export async function shareMemory(on: boolean): Promise<boolean> {
  const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  const tooLate = clock.sleep(LONGEST_REPLY_MS).then(() => false);
  const asked = async () => {
    const worker = (await workers?.ready)?.active;
    if (!worker) return false;
    const { port1, port2 } = new MessageChannel();
    const reply = new Promise<boolean>((resolve) => {
      port1.onmessage = ({ data }) => resolve(data?.ok === true);
    });
    worker.postMessage({ type: 'coi', on: on && isolationWorks() }, [port2]);
    return reply.finally(() => port1.close());
  };
  return workers ? Promise.race([asked().catch(() => false), tooLate]) : false;
}

/** An isolated page can still show what comes from elsewhere. */
const isolationWorks = () => 'credentialless' in HTMLIFrameElement.prototype;

/** True when the page is to be loaded again to have threads: before anything is drawn, and once a day at most. */
export async function needsIsolation(): Promise<boolean> {
  if (!walletInBrowser.isOn() || crossOriginIsolated || !navigator.serviceWorker?.controller || !isolationWorks()) return false;
  if (ageMs(Number(getStored(RELOADED_KEY))) < RELOAD_AGAIN_MS) return false;
  setStored(RELOADED_KEY, String(clock.now()));
  return !isRefused(RELOADED_KEY) && shareMemory(true); // else it could go on for ever
}
