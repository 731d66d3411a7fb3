// The screens that exist, and how each is loaded. What is not listed here has no button and no address.
import { type ComponentType, lazy, type LazyExoticComponent } from 'react';
import { clock } from '../platform/clock';

type Load = () => Promise<{ default: ComponentType }>;

const LOADERS = {
  '/diagnostics': async () => ({ default: (await import('../diagnostics/DiagnosticsScreen')).DiagnosticsScreen }),
} satisfies Record<string, Load>;

export const screens: Partial<Record<string, LazyExoticComponent<ComponentType>>> = Object.fromEntries(
  Object.entries(LOADERS).map(([path, load]) => [path, lazy(load)]),
);

/** The first screen goes before. */
const FETCH_AFTER_MS = 3_000;

/** Fetches them ahead, so that no click waits for the network. */
export async function fetchScreensAhead(): Promise<void> {
  await clock.sleep(FETCH_AFTER_MS);
  // A failure is nobody's business yet: the screen is asked for again when it is opened.
  for (const load of Object.values<Load>(LOADERS)) load().catch(() => {});
}
