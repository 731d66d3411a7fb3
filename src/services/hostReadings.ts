// What the desktop host says of its services, read again and again while a screen shows it.
import { useEffect, useState } from 'react';
import { friendlyError } from '../i18n/serverErrors';
import { clock } from '../platform/clock';
import { onHostEvent } from '../platform/desktopHost';
import type { HostEvents } from '../platform/desktopHostMessages';

/** Without the focus for so long, the window is probably not looked at. */
const LOOKED_AWAY_AFTER_MS = 30_000;
const PAUSE_LOOKED_AWAY_MS = 5_000;

export interface HostReadings<Readings> {
  /** The last good ones. */
  readings: Readings | undefined;
  /** Why the newest attempt failed; "" when it didn't. */
  failure: string;
  /** Reads anew, also when a reading is under way that began before. */
  refresh: () => Promise<void>;
}

/** `read` is the same function for as long as the screen stands. */
export function useHostReadings<Readings>(read: () => Promise<Readings>, pauseMs: number): HostReadings<Readings> {
  const [state, setState] = useState<{ readings?: Readings; failure: string }>({ failure: '' });
  const [refresh] = useState(() =>
    oneAtATime(async () => {
      try {
        const readings = await read();
        setState({ readings, failure: '' });
      } catch (failure) {
        setState((before) => ({ ...before, failure: friendlyError(failure) }));
      }
    }),
  );

  useEffect(() => {
    const closed = new AbortController();
    void readWhileOpen(refresh, pauseMs, closed.signal);
    const comeBack = () => void (document.hidden || refresh());
    document.addEventListener('visibilitychange', comeBack);
    return () => {
      closed.abort();
      document.removeEventListener('visibilitychange', comeBack);
    };
  }, [refresh, pauseMs]);
  useHostEvent('service-state', refresh);
  return { readings: undefined, ...state, refresh };
}

async function readWhileOpen(refresh: () => Promise<void>, pauseMs: number, signal: AbortSignal): Promise<void> {
  let lookedAt = clock.now();
  await refresh();
  while (!signal.aborted) {
    if (document.hasFocus()) lookedAt = clock.now();
    const isAway = clock.now() - lookedAt > LOOKED_AWAY_AFTER_MS;
    await clock.sleep(isAway ? PAUSE_LOOKED_AWAY_MS : pauseMs, signal);
    if (!signal.aborted && !document.hidden) await refresh();
  }
}

/** Whoever asks while an answer is under way waits for the next one, which knows of everything done before. */
export function oneAtATime(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;
  const start = () => {
    next = undefined;
    running = work().finally(() => (running = undefined));
    return running;
  };
  return () => (running ? (next ??= running.then(start, start)) : start());
}

/** `listener` is the same function for as long as the screen stands. */
export function useHostEvent<Event extends keyof HostEvents>(event: Event, listener: (payload: HostEvents[Event]) => unknown): void {
  useEffect(() => {
    const ended = onHostEvent(event, listener).catch(() => () => {}); // the readings come all the same
    return () => void ended.then((end) => end());
  }, [event, listener]);
}
