// Which page is open stands in the address after the "#", so that links, shells and the back button can all change it.
import { useSyncExternalStore } from 'react';

export interface Route {
  /** Such as "/explore/tx/ab12". */
  path: string;
  query: URLSearchParams;
}

const address = () => location.hash.slice(1) || '/';

export function routeOf(text: string): Route {
  const [path = '', ...query] = text.split('?');
  return { path: path.startsWith('/') ? path : `/${path}`, query: new URLSearchParams(query.join('?')) };
}

export function useRoute(): Route {
  return routeOf(useSyncExternalStore(onAddressChange, address));
}

function onAddressChange(listener: () => void): () => void {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}

const screens = new Set<string>();

/** The shell says which screens there are. */
export function nameScreens(paths: readonly string[]): void {
  for (const path of paths) screens.add(path);
}

/** Otherwise no button may lead there. */
export function screenExists(path: string): boolean {
  return screens.has(path);
}

/** `replace`: the page left is not one to come back to. */
export function navigate(to: string, { replace = false } = {}): void {
  if (!replace) {
    location.hash = to;
    return;
  }
  history.replaceState(null, '', `#${to}`);
  window.dispatchEvent(new HashChangeEvent('hashchange'));
}
