// How far the host's download of a component has come.
import '../i18n/en/pages';
import { t } from '../i18n/translate';
import type { DownloadProgress } from '../platform/desktopHostMessages';

/** From 0 to 1; undefined when the size is not known. */
export function downloadShare({ received, total }: DownloadProgress): number | undefined {
  return total ? received / total : undefined;
}

export function downloadText(download: DownloadProgress | undefined): string {
  if (!download) return t('nodeRunner.preparing');
  const share = downloadShare(download);
  return share === undefined ? download.phase : t('nodeRunner.phasePercent', { phase: download.phase, pct: Math.round(share * 100) });
}
