// What is known about the start of the app.
import { clock } from '../platform/clock';
import type { DiagConfig } from '../platform/desktopHostMessages';
import { markStart } from '../platform/startMarks';

/** When this code was loaded. */
export const jsStartMs = clock.pageNow();

let sinkInfo: DiagConfig | undefined;

export function keepSinkInfo(info: DiagConfig): void {
  sinkInfo = info;
}

/** What the keeper of the log said at the start; undefined until then. */
export function getDiagSinkInfo(): DiagConfig | undefined {
  return sinkInfo;
}

/** The first screen has been drawn. */
export function markFirstRender(): void {
  const paints = performance.getEntriesByType('paint').map((one) => [one.name.replaceAll('-', '_'), Math.round(one.startTime)]);
  markStart('first_render', Object.fromEntries(paints));
}
