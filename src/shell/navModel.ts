// Which buttons the navigation has. Their order gives the digits of the shortcuts.
import '../i18n/en/start';
import type { MessageKey } from '../i18n/translate';

export interface NavEntry {
  path: string;
  label: MessageKey;
}

const ENTRIES: readonly (NavEntry & { on?: 'desktop' | 'elsewhere' })[] = [
  { path: '/', label: 'mainNav.wallet' },
  { path: '/node', label: 'mainNav.node', on: 'desktop' },
  { path: '/mine', label: 'mainNav.mine', on: 'desktop' },
  { path: '/explore', label: 'mainNav.explore' },
  { path: '/services', label: 'mainNav.services' },
  { path: '/self-host', label: 'mainNav.host', on: 'desktop' },
  { path: '/settings', label: 'mainNav.settings', on: 'elsewhere' },
];

/** `exists`: the screen has been built. */
export function navEntries(desktop: boolean, exists: (path: string) => boolean): NavEntry[] {
  return ENTRIES.filter(({ path, on }) => exists(path) && (!on || (on === 'desktop') === desktop));
}

export function isCurrent(entry: string, path: string): boolean {
  return path === entry || (entry === '/explore' && path.startsWith('/explore/'));
}

/** One of those that the navigation has on some platform, or a page of it. */
export function isMainScreen(path: string): boolean {
  return ENTRIES.some((entry) => isCurrent(entry.path, path));
}

/** The entry that a key press asks for: Ctrl or Cmd with its digit. */
export function shortcut(entries: readonly NavEntry[], press: KeyPress): NavEntry | undefined {
  const { ctrlKey, metaKey, altKey, shiftKey, key } = press;
  return (ctrlKey || metaKey) && !altKey && !shiftKey && /^[1-9]$/.test(key) ? entries[Number(key) - 1] : undefined;
}

type KeyPress = Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'key'>;
