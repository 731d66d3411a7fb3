// The page's side of the service worker.
import { engineIdle } from '../stores/phoneService';

/** A new release takes the page over by a reload, but never in the middle of a payment. */
export function startServiceWorker(reload = () => location.reload()): void {
  const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  if (!workers || !isSecureContext) return;
  const hadOne = workers.controller !== null;
  workers.addEventListener('controllerchange', () => void (hadOne && whenFree(reload)), { once: true });
  // Without it the app works as before, only not offline.
  workers.register('/sw.js').catch(() => {});
}

async function whenFree(work: () => void): Promise<void> {
  await engineIdle();
  work();
}
