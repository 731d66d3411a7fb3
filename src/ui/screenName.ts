// Which screen is shown, and how long the user waited for it.
import { useEffect } from 'react';
import { clock } from '../platform/clock';
import { currentAction, logEvent } from '../platform/eventLog';
import type { Fields } from '../platform/scrub';
import { nextPaint } from './nextPaint';

const SLOW_MS = 1_000;

let current: { name: string; since: number } | undefined;

export function getCurrentScreen(): string {
  return current?.name ?? '';
}

/** The screen shown names itself. Without a name, another component will. */
export function useScreenName(name: string | undefined): void {
  useEffect(() => {
    if (name) void trackScreen(name);
  }, [name]);
}

export async function trackScreen(name: string, fields: Fields = {}): Promise<void> {
  if (!name || name === current?.name) return;
  const now = clock.pageNow();
  const action = currentAction();
  const before = current && { prev: current.name, prev_ms: Math.round(now - current.since) };
  current = { name, since: now };

  const paint = await nextPaint();
  const sinceTap = action && now - action.at;
  const record = {
    screen: name,
    ...before,
    since_tap: sinceTap && Math.round(sinceTap),
    paint: paint && Math.round(paint * 10) / 10,
    tap_to_paint: sinceTap !== undefined && paint !== undefined ? Math.round(sinceTap + paint) : undefined,
    cause: action?.kind ?? 'none',
    aid: action?.id,
    ...fields,
  };
  const slow = sinceTap !== undefined && sinceTap + (paint ?? 0) > SLOW_MS;
  logEvent('nav', 'screen', record, { lvl: slow ? 'warn' : 'info', withAction: false });
}
