import { callHost } from '../platform/desktopHost';
import { isDesktop } from '../platform/platformKind';
import './en/start';
import { onLanguageChange, t } from './translate';

/** Keeps the desktop's tray menu in the language of the app. */
export function syncTrayLabels(): void {
  if (!isDesktop()) return;
  const send = () => {
    callHost('set_tray_labels', { open: t('tray.open'), quit: t('tray.quit') }).catch(() => {}); // the old labels serve
  };
  send();
  onLanguageChange(send);
}
