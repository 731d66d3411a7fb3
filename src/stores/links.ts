// Links that open the app. Anyone can write one.
import { removeStored } from '../platform/storage';
import { fieldsOf } from '../platform/storedValue';
import { isVeshAddress } from './paymentText';

const LONGEST_LINK = 1_024;
const PENDING_PAYMENT = 'vesh_pending_payment_v1';
const PENDING_VIEW_KEY = 'vesh_pending_view_key';
const TAKEN_LAUNCH = 'vesh_launch_url_handled';

// --- Links to watch a wallet

/** A link asked to watch somebody's wallet, and the user has not answered yet. */
export interface PendingWatch {
  /** The viewing key: 192 hexadecimal digits in small letters. */
  key: string;
  /** DAA score; 0 for none. */
  birthday: number;
}

export function isViewKey(text: string): boolean {
  return /^[0-9a-f]{192}$/i.test(text.trim());
}

export const readPendingWatch = (): PendingWatch | undefined => takeWatchLink() ?? parkedWatch();

/** Takes the viewing key out of the address bar. It waits in this tab until it is cleared. */
export function takeWatchLink(): PendingWatch | undefined {
  const asked = new URLSearchParams(location.hash.split('?')[1]);
  const link = readWatch(asked.get('key'), asked.get('b'));
  if (!link) return undefined;
  // First of all, so that the key does not stay in the history whatever happens next.
  history.replaceState(null, '', `${location.pathname}${location.search}#/`);
  try {
    sessionStorage.setItem(PENDING_VIEW_KEY, JSON.stringify(link));
  } catch {
    // The link then has to be opened again after a reload.
  }
  return link;
}

export function clearPendingWatch(): void {
  try {
    sessionStorage.removeItem(PENDING_VIEW_KEY);
  } catch {
    // Storage that refuses this has nothing of ours to keep.
  }
}

function parkedWatch(): PendingWatch | undefined {
  try {
    const { key, birthday } = fieldsOf(JSON.parse(sessionStorage.getItem(PENDING_VIEW_KEY) ?? 'null'));
    return readWatch(key, birthday);
  } catch {
    return undefined;
  }
}

function readWatch(key: unknown, from: unknown): PendingWatch | undefined {
  if (typeof key !== 'string' || !isViewKey(key)) return undefined;
  const birthday = Math.floor(Number(from));
  return { key: key.trim().toLowerCase(), birthday: birthday > 0 && Number.isFinite(birthday) ? birthday : 0 };
}

// --- Links to pay, and to a screen

/** Gives what the link says in plain text, or nothing when it pays no address. */
export function validPaymentLink(text: string): string | undefined {
  const link = unwrapped(text.trim());
  return link !== undefined && link.length <= LONGEST_LINK && isVeshAddress(link.split('?')[0]!) ? link : undefined;
}

/** Browsers encode the whole link behind the protocol; people write it as it is, and what is encoded in it stays so. */
function unwrapped(text: string): string | undefined {
  const [, rest] = /^web\+vesh:(.*)$/s.exec(text) ?? [];
  if (rest === undefined) return text;
  if (isVeshAddress(rest.split('?')[0]!)) return rest;
  try {
    return decodeURIComponent(rest);
  } catch {
    return undefined;
  }
}

/**
 * Keeps the link for the wallet's screen, which takes it when it is there. Only in this tab: any web page can open one
 * with a link and close it again.
 */
export function acceptPaymentLink(text: string): boolean {
  const link = validPaymentLink(text);
  if (link === undefined) return false;
  try {
    sessionStorage.setItem(PENDING_PAYMENT, link);
  } catch {
    return false;
  }
  dispatchEvent(new Event('vesh-payment-link'));
  return true;
}

export function takePendingPaymentLink(): string | undefined {
  removeStored(PENDING_PAYMENT); // older versions kept it for all tabs, and without an end
  try {
    const link = sessionStorage.getItem(PENDING_PAYMENT) ?? '';
    sessionStorage.removeItem(PENDING_PAYMENT);
    return validPaymentLink(link);
  } catch {
    return undefined;
  }
}

/** Whether the link that opened the app is still to be taken: the shell names it again after each reload of the page. */
export function takesLaunchLink(url: string): boolean {
  if (sessionStorage.getItem(TAKEN_LAUNCH) === url) return false;
  sessionStorage.setItem(TAKEN_LAUNCH, url);
  return true;
}

/** Forgets what lies in this tab, but not that the app's first link was taken: it would be taken again. */
export function clearSession(): void {
  try {
    const launch = sessionStorage.getItem(TAKEN_LAUNCH);
    sessionStorage.clear();
    if (launch !== null) sessionStorage.setItem(TAKEN_LAUNCH, launch);
  } catch {
    // Storage that refuses this has nothing of ours to keep.
  }
}

const SCREENS = new Map([
  ['receive', '/?tab=receive'],
  ['mine', '/mine'],
  ['explore', '/explore'],
]);

/** The screen that a link such as "vesh-wallet://mine" names. */
export function deepLinkRoute(text: string): string | undefined {
  // Older web views find no host in addresses of schemes they don't know.
  const [, host = ''] = /^vesh-wallet:\/\/([^/?#]*)/i.exec(text.trim()) ?? [];
  return SCREENS.get(host);
}
