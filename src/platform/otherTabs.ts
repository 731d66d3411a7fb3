import { clock } from './clock';

/** Other tabs see a change some milliseconds later. */
const LATE_MS = 1_000;

/**
 * To be called with each change that must not get lost. Another tab that had read `key` a moment before writes back what was
 * there: `look` is told of what it has written, and can change that again.
 */
export function watchOtherTabs(key: string, look: (written: string) => void): void {
  const hear = ({ key: changed, newValue }: StorageEvent) => changed === key && newValue && look(newValue);
  globalThis.addEventListener?.('storage', hear);
  void clock.sleep(LATE_MS).then(() => globalThis.removeEventListener?.('storage', hear));
}
