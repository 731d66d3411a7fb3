// Where the wallet service is, and what it wants to hear from us before it answers.
import { isDesktop, isPhoneApp } from '../platform/platformKind';
import { WALLETD_PORT } from '../platform/ports';
import { settings } from '../platform/settings';
import { getStored, storeOrRemove } from '../platform/storage';

const BASE_KEY = 'walletd_base';
const BEARER_KEY = 'walletd_bearer';
const REMOTE_KEY = 'desktop_remote_base';

const ON_THIS_MACHINE = `http://127.0.0.1:${WALLETD_PORT}`;

export function walletdBase(): string {
  return getStored(BASE_KEY) || defaultWalletdBase();
}

export function defaultWalletdBase(): string {
  if (isDesktop()) return ON_THIS_MACHINE;
  if (isPhoneApp()) return settings.walletService || ON_THIS_MACHINE;
  const origin = globalThis.location?.origin ?? '';
  return origin.startsWith('http') ? `${origin}/daemon` : ON_THIS_MACHINE;
}

/** Blank text returns to the default. */
export function setWalletdBase(text: string): void {
  storeOrRemove(BASE_KEY, withoutSlash(text));
}

/** The service's credential, "" for none. */
export function walletdBearer(): string {
  return getStored(BEARER_KEY) ?? '';
}

export function setWalletdBearer(text: string): void {
  storeOrRemove(BEARER_KEY, text.trim());
}

/** Inside the desktop shell: the service used in place of the host's own, "" for none. */
export function desktopRemoteBase(): string {
  return getStored(REMOTE_KEY) ?? '';
}

export function setDesktopRemoteBase(text: string): void {
  storeOrRemove(REMOTE_KEY, withoutSlash(text));
}

/** It runs on this machine, so it answers fast and may be given work ahead of time. */
export function isLocalWalletd(): boolean {
  if (isDesktop()) return !desktopRemoteBase();
  return /^https?:\/\/(?:127\.0\.0\.1|localhost|\[::1\])(?:[:/]|$)/i.test(walletdBase());
}

/** For comparing: two spellings of one service come out the same. */
export function normalizeBase(text = ''): string {
  return text.trim().replace(/\/+$/, '').toLowerCase().replace('//localhost:', '//127.0.0.1:');
}

const withoutSlash = (text: string) => text.trim().replace(/\/$/, '');
