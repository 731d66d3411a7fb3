// The page's side of the service worker.
import { keepCatalogOffline } from '../i18n/language';
import { clock } from '../platform/clock';
import { engineIdle } from '../stores/engineBusy';

const REGISTER_AFTER_MS = 3_000;

const workers = () => (isSecureContext ? (navigator.serviceWorker as ServiceWorkerContainer | undefined) : undefined);

/**
 * A new release takes the page over by a reload, but never in the middle of a payment. To be called first of all: it may
 * come while the app still starts.
 */
export function followReleases(reload = () => location.reload()): void {
  // The first installation is no other release.
  if (!workers()?.controller) return;
  workers()!.addEventListener('controllerchange', () => void engineIdle().then(reload), { once: true });
}

/**
 * It fetches the whole app, so the first screen goes before. Without it the app works as before, only not offline. Where the
 * network has failed it, it goes on when there is one.
 */
export function startServiceWorker(): void {
  if (!workers()?.controller) workers()?.addEventListener('controllerchange', keepCatalogOffline, { once: true });
  const register = () => void workers()?.register('/sw.js').catch(() => {});
  void clock.sleep(REGISTER_AFTER_MS).then(register);
  window.addEventListener('online', register);
}
