import { useCallback, useEffect, useRef, useState } from 'react';
import { friendlyError } from '../../i18n/serverErrors';
import { clock, every } from '../../platform/clock';
import { onHostEvent } from '../../platform/desktopHost';
import type { ServiceLogLine, ServiceName } from '../../platform/desktopHostMessages';
import { desktopServices } from '../../stores/desktopServices';
import { MAX_LOG_LINES, mergeLogLines } from './serviceLogLines';

const SNAPSHOT_EVERY_MS = 1_000;
/** A node that syncs writes hundreds of lines a second: they are drawn together. */
const GATHER_MS = 100;

export interface ServiceLog {
  /** Oldest first. */
  lines: readonly ServiceLogLine[];
  /** Something has come. */
  isLive: boolean;
  /** Why nothing comes at the moment, or only now and then; "" when all is well. */
  interruption: string;
  /** Older lines don't come back. */
  clear: () => void;
}

/** One service's log, from the host's snapshots and from single lines as they are written. */
export function useServiceLog(service: ServiceName): ServiceLog {
  const [lines, setLines] = useState<readonly ServiceLogLine[]>([]);
  const [isLive, setLive] = useState(false);
  const [interruption, setInterruption] = useState('');
  const clearedAt = useRef(0);

  useEffect(() => {
    const closed = new AbortController();
    const { signal } = closed;
    let waiting: ServiceLogLine[] = [];

    const take = (incoming: readonly ServiceLogLine[]) => {
      setLines((known) => mergeLogLines(known, incoming.filter(({ at_unix_ms }) => at_unix_ms >= clearedAt.current)));
      setLive(true);
    };
    const fail = (failure: unknown) => signal.aborted || setInterruption(friendlyError(failure));
    const askForAll = async () => {
      try {
        const snapshot = await desktopServices.logs(service, MAX_LOG_LINES);
        if (signal.aborted) return;
        take(snapshot);
        setInterruption('');
      } catch (failure) {
        fail(failure);
      }
    };
    const hear = (line: ServiceLogLine) => {
      if (line.service !== service || waiting.push(line) > 1) return;
      void clock.sleep(GATHER_MS, signal).then(() => {
        if (!signal.aborted) take(waiting);
        waiting = [];
      });
    };

    void every(SNAPSHOT_EVERY_MS, askForAll, signal);
    const listen = async () => {
      const end = await onHostEvent('service-log', hear);
      if (signal.aborted) end();
      else signal.addEventListener('abort', end);
    };
    listen().catch(fail);
    return () => closed.abort();
  }, [service]);

  const clear = useCallback(() => {
    clearedAt.current = clock.now();
    setLines([]);
  }, []);
  return { lines, isLive, interruption, clear };
}
