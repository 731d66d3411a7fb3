// Looks for a newer release of the desktop app, once in each run.
import { isDesktop } from '../platform/platformKind';
import { isOpenNetwork } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { fieldsOf, listOf } from '../platform/storedValue';
import { TimeLimit } from './timeLimit';
import { isNewerVersion } from './versions';

export interface Release {
  version: string;
  /** Where it can be downloaded. */
  url: string;
}

const LONGEST_WAIT_MS = 8_000;

let checked: Promise<Release | undefined> | undefined;

/** The newest release above the running version. Nothing when there is none, or when the feed cannot be read. */
export async function checkDesktopUpdate(current: string): Promise<Release | undefined> {
  if (!settings.downloads || !isDesktop() || !isOpenNetwork()) return undefined;
  checked ??= fetchReleases().then(
    (releases) => newestAbove(current, releases),
    () => undefined,
  );
  return checked;
}

async function fetchReleases(): Promise<readonly unknown[]> {
  const limit = new TimeLimit(LONGEST_WAIT_MS);
  try {
    const options: RequestInit = { headers: { Accept: 'application/json' }, cache: 'no-store', signal: limit.signal };
    const response = await fetch(`${settings.downloads}releases.json`, options);
    return response.ok ? listOf(fieldsOf(await response.json())['releases']) : [];
  } finally {
    limit.stop();
  }
}

function newestAbove(current: string, releases: readonly unknown[]): Release | undefined {
  let best: Release | undefined;
  for (const release of releases) {
    const { version: text, url } = fieldsOf(release);
    const version = typeof text === 'string' ? text.trim().replace(/^v/, '') : '';
    // Pre-releases are for people who look for them.
    if (!/^\d+\.\d+\.\d+$/.test(version) || !isNewerVersion(version, best?.version ?? current)) continue;
    const isOurs = typeof url === 'string' && url.startsWith(settings.downloads);
    best = { version, url: isOurs ? url : settings.downloads };
  }
  return best;
}
