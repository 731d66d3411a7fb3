// The page's side of the service worker.
import { keepCatalogOffline } from '../i18n/language';
import { clock } from '../platform/clock';
import { engineIdle } from '../stores/engineBusy';

const REGISTER_AFTER_MS = 3_000;

/** A new release takes the page over by a reload, but never in the middle of a payment. */
export function startServiceWorker(reload = () => location.reload()): void {
  const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  if (!workers || !isSecureContext) return;
  const hadOne = workers.controller !== null;
  workers.addEventListener('controllerchange', () => (hadOne ? void whenFree(reload) : keepCatalogOffline()), { once: true });
  // It fetches the whole app, so the first screen goes before. Without it the app works as before, only not offline.
  clock.sleep(REGISTER_AFTER_MS).then(() => workers.register('/sw.js')).catch(() => {});
}

async function whenFree(work: () => void): Promise<void> {
  await engineIdle();
  work();
}
