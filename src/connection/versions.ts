// Which release this is, how it is named on screen, and which of two is newer.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { platformKind } from '../platform/platformKind';

export const APP_VERSION = import.meta.env.VITE_RELEASE ?? 'dev';
/** UTC. */
export const BUILD_STAMP = import.meta.env.VITE_BUILT ?? '';

export const versionTag = () => `v${APP_VERSION}`;
export const platformLabel = () => t(`version.${platformKind()}`);

export function versionLine(): string {
  const [version, platform] = [APP_VERSION, platformLabel()];
  return BUILD_STAMP ? t('version.lineBuilt', { version, platform, built: BUILD_STAMP }) : t('version.line', { version, platform });
}

/** False when one of them is no version. */
export function isNewerVersion(a: string, b: string): boolean {
  const [first, second] = [ranksOf(a), ranksOf(b)];
  if (!first || !second) return false;
  const place = first.findIndex((rank, at) => rank !== second[at]);
  return place >= 0 && first[place]! > second[place]!;
}

/** Numbers to compare from left to right. The last is that of a pre-release: the final release stands above all. */
function ranksOf(version: string): number[] | undefined {
  const match = /^v?(\d+)\.(\d+)\.(\d+)(?:-([a-z\d.]+))?$/i.exec(version.trim());
  if (!match) return undefined;
  const [, major, minor, patch, tag] = match;
  return [...[major, minor, patch].map(Number), tag === undefined ? Infinity : Number(/\d*$/.exec(tag)![0])];
}
