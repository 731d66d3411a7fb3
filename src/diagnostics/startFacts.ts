// What is known about the start of the app, and the two moments of it that are logged once.
import { clock } from '../platform/clock';
import type { DiagConfig } from '../platform/desktopHostMessages';
import { logEvent } from '../platform/eventLog';

/** When this code was loaded. */
export const jsStartMs = clock.pageNow();

let sinkInfo: DiagConfig | undefined;
let nativeBeforeJsMs: number | undefined;
const marked = new Set<string>();

export function keepSinkInfo(info: DiagConfig, hasNativeProcess: boolean): void {
  sinkInfo = info;
  if (hasNativeProcess && info.procUptimeMs > 0) nativeBeforeJsMs = info.procUptimeMs - clock.pageNow();
}

/** What the keeper of the log said at the start; undefined until then. */
export function getDiagSinkInfo(): DiagConfig | undefined {
  return sinkInfo;
}

/** The same moment, counted from the start of the native process. */
export function sinceProcessMs(pageMs: number): number | undefined {
  return nativeBeforeJsMs === undefined ? undefined : Math.round(pageMs + nativeBeforeJsMs);
}

/** The first screen has been drawn. */
export function markFirstRender(): void {
  const paints = performance.getEntriesByType?.('paint') ?? [];
  mark('first_render', Object.fromEntries(paints.map((one) => [one.name.replaceAll('-', '_'), Math.round(one.startTime)])));
}

/** The app shows what the user came for. */
export function markInteractive(what: 'wallet_status' | 'no_wallet_status'): void {
  mark('interactive', { what });
}

function mark(ev: string, fields: object): void {
  if (marked.has(ev)) return;
  marked.add(ev);
  const now = clock.pageNow();
  logEvent('app', ev, { since_js_ms: Math.round(now), since_process_ms: sinceProcessMs(now), ...fields });
}
