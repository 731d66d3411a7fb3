// The screens that exist, and how each is loaded. What is not listed here has no button and no address.
import { type ComponentType, lazy, type LazyExoticComponent } from 'react';

type Load = () => Promise<{ default: ComponentType }>;

const LOADERS = {
  '/diagnostics': async () => ({ default: (await import('../diagnostics/DiagnosticsScreen')).DiagnosticsScreen }),
} satisfies Record<string, Load>;

export const screens: Partial<Record<string, LazyExoticComponent<ComponentType>>> = Object.fromEntries(
  Object.entries(LOADERS).map(([path, load]) => [path, lazy(load)]),
);

/** Fetches them when the page has nothing else to do, so that no click waits for the network. */
export function fetchScreensWhenIdle(): void {
  const fetchAll = () => {
    // A failure is nobody's business yet: the screen is asked for again when it is opened.
    for (const load of Object.values<Load>(LOADERS)) void load().catch(() => {});
  };
  if ('requestIdleCallback' in globalThis) requestIdleCallback(fetchAll);
  else setTimeout(fetchAll, 2_000);
}
