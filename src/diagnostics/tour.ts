// A walk through the app without anybody at it, for measuring. The keeper of the log asks for it.
import { clock } from '../platform/clock';
import { logEvent, startAction } from '../platform/eventLog';

const STEP_MS = 2_500;

export async function runDiagTour(signal: AbortSignal): Promise<void> {
  await clock.sleep(15_000, signal);
  if (signal.aborted) return;
  logEvent('diag', 'tour', { phase: 'start' });
  const first = find('[data-diag="first-run-continue"]')[0];
  if (first) {
    first.click();
    await clock.sleep(12_000, signal);
  }
  while (!signal.aborted) {
    await walk(signal);
    await clock.sleep(60_000, signal);
    location.hash = '#/';
    await clock.sleep(3_000, signal);
  }
}

const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

async function walk(signal: AbortSignal): Promise<void> {
  const links = '[data-diag^="nav-"]';
  const places = find(links).map((_, place) => place);
  const steps = [
    // The page may have drawn other elements by then, so each is looked up again.
    ...[...places, 0].map((place) => () => find(links)[place]?.click()),
    ...find('[role=tab]').map((tab) => () => tab.click()),
    () => {
      startAction('script');
      location.hash = '#/diagnostics';
    },
    () => find('[data-diag="diag-export"]')[0]?.click(),
    () => logEvent('diag', 'tour', { phase: 'round_end' }),
  ];
  for (const step of steps) {
    if (signal.aborted) return;
    step();
    await clock.sleep(STEP_MS, signal);
  }
}
