import { isLoggingOn, isVerboseLogging, logEvent } from '../../platform/eventLog';

const LEVELS = { error: 'error', warn: 'warn', info: 'debug', log: 'debug' } as const;

/** What is written to the console, also by code that is not ours. */
export function collectConsole(signal: AbortSignal): void {
  let recording = false;
  for (const [name, lvl] of Object.entries(LEVELS) as [keyof typeof LEVELS, 'error' | 'warn' | 'debug'][]) {
    const write = console[name];
    console[name] = (...args: unknown[]) => {
      write.apply(console, args);
      // A listener of the log that writes to the console must not log that again.
      if (recording || !isLoggingOn() || (lvl === 'debug' && !isVerboseLogging())) return;
      recording = true;
      try {
        const stack = args.find((arg) => arg instanceof Error)?.stack;
        logEvent('err', 'console', { level: name, msg: args.map(textOf).join(' '), stack }, { lvl });
      } finally {
        recording = false;
      }
    };
    signal.addEventListener('abort', () => (console[name] = write));
  }
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return Object.prototype.toString.call(value); // it refers to itself, or refuses to be read
  }
}
