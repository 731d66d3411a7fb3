// The parts of the log, which the user can switch off singly.
import { listOf, storedValue } from './storedValue';

export type Category = 'app' | 'perf' | 'diag' | 'ui' | 'nav' | 'net' | 'sync' | 'send' | 'signer' | 'err' | 'engine';

export const LOG_PARTS = ['sync', 'files', 'send', 'node', 'ui', 'net', 'app', 'libs'] as const;
export type LogPart = (typeof LOG_PARTS)[number];

/** The engine's own lines choose their part themselves. */
const PART_OF: Partial<Record<Category, LogPart>> = {
  app: 'app',
  perf: 'app',
  diag: 'app',
  ui: 'ui',
  nav: 'ui',
  net: 'net',
  sync: 'sync',
  send: 'send',
  signer: 'send',
};

const partsOff = storedValue<readonly LogPart[]>({
  key: 'vesh.logs.partsOff',
  read: (stored) => LOG_PARTS.filter((part) => listOf(stored).includes(part)),
});

export function partOfCategory(cat: Category): LogPart | undefined {
  return PART_OF[cat];
}

/** The same list until it changes. */
export const logPartsOff = partsOff.get;

export function isLogPartOn(part: LogPart): boolean {
  return !partsOff.get().includes(part);
}

export function setLogPart(part: LogPart, on: boolean): void {
  const others = partsOff.get().filter((other) => other !== part);
  partsOff.set(on ? others : [...others, part]);
}
