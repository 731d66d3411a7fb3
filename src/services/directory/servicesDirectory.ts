// Gets the directory, keeps the last good one, and lays it over the services that the app knows itself.
import { privacyEndpoint } from '../../platform/privacyMode';
import { settings } from '../../platform/settings';
import { type ServiceEntry, type ServicesDirectory, validateServicesDirectory } from './directoryDocument';

/** Of a declared length in bytes, of a text in characters. */
export const MAX_DIRECTORY_BYTES = 256 * 1_024;
const DIRECTORY_TIMEOUT_MS = 5_000;
const CACHE_KEY = 'vesh_services_directory_v1';

type TextStorage = Pick<Storage, 'getItem' | 'setItem'>;

/** Fails when there is none to be had, or not a sound one: then the last one stays. */
export async function fetchServicesDirectory(storage = browserStorage()): Promise<readonly ServiceEntry[]> {
  const address = settings.servicesDirectory && privacyEndpoint('/services.v1.json', settings.servicesDirectory);
  if (!address) throw new Error('services directory is unreachable without clearnet');
  const response = await fetch(address, {
    headers: { Accept: 'application/json' },
    cache: 'no-cache',
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    signal: AbortSignal.timeout(DIRECTORY_TIMEOUT_MS), // the body included
  });
  if (!response.ok) throw new Error(`services directory returned HTTP ${response.status}`);
  if (Number(response.headers.get('Content-Length')) > MAX_DIRECTORY_BYTES) throw new Error('services directory is too large');
  const text = await response.text();
  if (text.length > MAX_DIRECTORY_BYTES) throw new Error('services directory is too large');
  const directory = validateServicesDirectory(JSON.parse(text));
  if (!directory) throw new Error('services directory failed validation');
  keep(directory, storage);
  return directory.services;
}

/** Empty when there is none. */
export function readCachedServices(storage = browserStorage()): readonly ServiceEntry[] {
  try {
    const text = storage?.getItem(CACHE_KEY) ?? '';
    if (!text || text.length > MAX_DIRECTORY_BYTES) return [];
    return validateServicesDirectory(JSON.parse(text))?.services ?? []; // the rules may have changed since
  } catch {
    return [];
  }
}

function keep(directory: ServicesDirectory, storage: TextStorage | undefined): void {
  try {
    storage?.setItem(CACHE_KEY, JSON.stringify(directory));
  } catch {
    // It is fetched again the next time.
  }
}

function browserStorage(): TextStorage | undefined {
  try {
    return localStorage;
  } catch {
    return undefined;
  }
}
