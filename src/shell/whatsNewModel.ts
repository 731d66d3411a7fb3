// When the notice about a release is shown: once, to people who had an older one.
import { APP_VERSION, isNewerVersion } from '../connection/versions';
import { getStored, setStored } from '../platform/storage';

/** The release that the current notice is about. */
export const WHATS_NEW_VERSION = '1.0.52-rc28';

const SEEN_KEY = 'app_last_seen_version';
/** An earlier release left only this mark. */
const LEGACY = { key: 'whatsnew_seen_v1_0_52_rc22_fastsync', version: '1.0.52-rc22' };

export function lastSeenVersion(): string | undefined {
  return getStored(SEEN_KEY) ?? (getStored(LEGACY.key) === undefined ? undefined : LEGACY.version);
}

export function setLastSeenVersion(version: string): void {
  setStored(SEEN_KEY, version);
}

export function markWhatsNewSeen(version = APP_VERSION): void {
  setLastSeenVersion(version);
}

/** To be asked once for each start. Someone without a wallet has seen no older release. */
export function shouldShowWhatsNew(hasWallet: boolean, running = APP_VERSION): boolean {
  const seen = lastSeenVersion();
  const isDue =
    hasWallet &&
    running !== 'dev' &&
    !isNewerVersion(WHATS_NEW_VERSION, running) &&
    (seen === undefined || isNewerVersion(WHATS_NEW_VERSION, seen));
  if (!isDue) markWhatsNewSeen(running);
  return isDue;
}
