// The moments of the app's start, each logged once.
import { clock } from './clock';
import { logEvent } from './eventLog';
import type { Fields } from './scrub';

let nativeBeforeJsMs: number | undefined;
const marked = new Set<string>();

/** Moments that wait to be logged: they also tell the time since the native process started, which nobody knows at first. */
let waiting: (() => void)[] | undefined = [];

/** How long the native process has been running by now; undefined where there is none, or nobody knows. */
export function keepProcessUptime(uptimeMs: number | undefined): void {
  if (uptimeMs !== undefined) nativeBeforeJsMs = uptimeMs - clock.pageNow();
  for (const log of waiting ?? []) log();
  waiting = undefined;
}

/** A moment of the page, counted from the start of the native process; undefined where there is none. */
export function sinceProcessMs(pageMs: number): number | undefined {
  return nativeBeforeJsMs === undefined ? undefined : Math.round(pageMs + nativeBeforeJsMs);
}

export function markStart(ev: string, fields: Fields): void {
  if (marked.has(ev)) return;
  marked.add(ev);
  const now = clock.pageNow();
  const log = () => logEvent('app', ev, { since_js_ms: Math.round(now), since_process_ms: sinceProcessMs(now), ...fields });
  if (waiting) waiting.push(log);
  else log();
}

/** The app shows what the user came for. */
export function markInteractive(what: 'wallet_status' | 'no_wallet_status'): void {
  markStart('interactive', { what });
}
