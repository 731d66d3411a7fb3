// The app's log: one call for everything worth knowing later. Records are scrubbed before anything keeps them, stay in
// memory for the diagnostics screen, and go to the platform's own store in batches. Nothing here ever throws.
import { clock } from './clock';
import type { DiagLevel } from './desktopHostMessages';
import { type Category, isLogPartOn, type LogPart, partOfCategory } from './logParts';
import { randomHex } from './random';
import { type Fields, normalizeError, scrubFields } from './scrub';
import { getStored, setStored } from './storage';

export type { DiagLevel };

export type RecordLevel = 'debug' | 'info' | 'warn' | 'error';

const WITH_ACTION: ReadonlySet<Category> = new Set(['ui', 'nav', 'net', 'send', 'signer']);

/** Keys stand in this order, in the store and in exports too. The caller's fields follow. */
export interface DiagRecord extends Fields {
  t: string;
  m: number;
  src: string;
  sid: string;
  seq: number;
  lvl: RecordLevel;
  cat: string;
  ev: string;
  dur?: number;
  aid?: string;
}

export interface LogOptions {
  lvl?: RecordLevel;
  /** Milliseconds. */
  dur?: number;
  /** Record only when the user wants everything. */
  verbose?: boolean;
  part?: LogPart;
  /** Name the user's last action, so that its consequences can be told. */
  withAction?: boolean;
}

export interface UserAction {
  id: string;
  at: number;
  kind: 'tap' | 'key' | 'script' | 'submit' | 'back';
}

/** Where a platform keeps the log. Both may fail. */
export interface DiagSink {
  append(lines: readonly string[]): Promise<unknown>;
  setLevel(level: DiagLevel): Promise<unknown>;
}

export const diagSessionId = randomHex(6);

const RING_SIZE = 3_000;
const QUEUE_SIZE = 5_000;
const BATCH_SIZE = 500;
const FLUSH_AT = 100;
const FLUSH_AFTER_MS = 2_000;
const ACTION_LIVES_MS = 5_000;

let level = readLevel();
let action: UserAction | undefined;
let actions = 0;
let seq = 0;
let ring: DiagRecord[] = [];
const listeners = new Set<(record: DiagRecord) => void>();
/** What is still to be done for the newest records. */
const unfinished: (() => void)[] = [];

/** Undefined until the platform has decided; null when it keeps nothing. */
let sink: DiagSink | null | undefined;
let queue: string[] = [];
let timer: AbortController | undefined;
let flushing = false;
/** Grows when the queue is emptied for good, so that a batch on its way does not come back. */
let queueAge = 0;
const counts = { events: 0, bytes: 0, dropped: 0, logMs: 0, flushMs: 0, flushes: 0, sinkErrors: 0 };

export function logEvent(cat: Category, ev: string, fields: Fields = {}, options: LogOptions = {}): void {
  logEventLater(cat, ev, () => fields, options);
  finishLog();
}

/**
 * Takes its place and time in the log at once. The work waits until `finishLog`, or until the log is next written to or
 * read: for what happens while the user waits.
 */
export function logEventLater(cat: Category, ev: string, fields: () => Fields, options: LogOptions = {}): void {
  if (level === 'off' || (options.verbose && level !== 'verbose')) return;
  const part = options.part ?? partOfCategory(cat);
  const important = options.lvl === 'warn' || options.lvl === 'error';
  if (part && !important && !isLogPartOn(part)) return;
  const head = headOf(cat, ev, options);
  const withAction = options.withAction ?? WITH_ACTION.has(cat);
  const actionId = withAction ? currentAction()?.id : undefined;
  unfinished.push(() => append(makeRecord(head, fields(), actionId)));
}

export function finishLog(): void {
  const start = clock.pageNow();
  while (unfinished.length > 0) {
    try {
      unfinished.shift()!();
    } catch {
      counts.dropped += 1;
    }
  }
  counts.logMs += clock.pageNow() - start;
}

export function logError(cat: Category, ev: string, error: unknown, fields: Fields = {}): void {
  const { name, message, stack } = normalizeError(error);
  logEvent(cat, ev, { ...fields, err: name, msg: message, stack }, { lvl: 'error' });
}

export interface Span {
  t0: number;
  /** Logs how it went; gives how long it took, in milliseconds. */
  end(fields?: Fields, options?: LogOptions): number;
}

export function startSpan(cat: Category, ev: string, fields: Fields = {}, options: LogOptions = {}): Span {
  const t0 = clock.pageNow();
  const aid = currentAction()?.id;
  return {
    t0,
    end(endFields = {}, endOptions = {}) {
      const dur = clock.pageNow() - t0;
      logEvent(cat, ev, { ...(aid && { aid }), ...fields, ...endFields }, { ...options, ...endOptions, dur });
      return dur;
    },
  };
}

function headOf(cat: Category, ev: string, { lvl = 'info', dur }: LogOptions): DiagRecord {
  const head: DiagRecord = {
    t: new Date(clock.now()).toISOString(),
    m: tenths(clock.pageNow()),
    src: 'js',
    sid: diagSessionId,
    seq: ++seq,
    lvl,
    cat,
    ev,
  };
  if (dur !== undefined) head.dur = tenths(dur);
  return head;
}

function makeRecord(head: DiagRecord, fields: Fields, actionId: string | undefined): DiagRecord {
  const { aid, ...scrubbed } = scrubFields(fields);
  const action = typeof aid === 'string' ? aid : actionId;
  if (action) head.aid = action;
  for (const [key, value] of Object.entries(scrubbed)) {
    if (value !== undefined && !Object.hasOwn(head, key)) head[key] = value;
  }
  return head;
}

const tenths = (ms: number) => Math.round(ms * 10) / 10;

function append(record: DiagRecord): void {
  counts.events += 1;
  show(record);
  if (sink === null) return;
  const line = JSON.stringify(record);
  if (sink === undefined) {
    if (queue.length < QUEUE_SIZE) queue.push(line);
    else counts.dropped += 1;
    return;
  }
  counts.bytes += line.length + 1;
  queue.push(line);
  keepNewestLines();
  requestFlush(queue.length >= FLUSH_AT ? 0 : FLUSH_AFTER_MS);
}

function show(record: DiagRecord): void {
  ring.push(record);
  // Cutting a few thousand at once is cheaper than moving them all for each new one.
  if (ring.length >= 2 * RING_SIZE) ring = ring.slice(-RING_SIZE);
  for (const listener of listeners) {
    try {
      listener(record);
    } catch {
      // A broken listener must not cost the log its record.
    }
  }
}

function keepNewestLines(): void {
  const tooMany = queue.length - QUEUE_SIZE;
  if (tooMany <= 0) return;
  queue.splice(0, tooMany);
  counts.dropped += tooMany;
}

function requestFlush(delayMs: number): void {
  if (timer && delayMs > 0) return;
  timer?.abort();
  const mine = new AbortController();
  timer = mine;
  void clock.sleep(delayMs, mine.signal).then(() => {
    if (timer !== mine) return undefined;
    timer = undefined;
    return flushLogQueue();
  });
}

/** Hands the oldest lines to the platform's store. */
export async function flushLogQueue(): Promise<void> {
  if (!sink || flushing || queue.length === 0) return;
  flushing = true;
  const start = clock.pageNow();
  const age = queueAge;
  const batch = queue.splice(0, BATCH_SIZE);
  try {
    await sink.append(batch);
    counts.flushes += 1;
  } catch {
    counts.sinkErrors += 1;
    if (age === queueAge) queue.unshift(...batch);
    keepNewestLines();
  }
  flushing = false;
  counts.flushMs += clock.pageNow() - start;
  if (queue.length > 0) requestFlush(FLUSH_AFTER_MS);
}

/** The platform's decision where the log is kept, or that it is not. */
export function setDiagSink(next: DiagSink | null): void {
  sink = next;
  if (!next) emptyQueue();
  else if (queue.length > 0) requestFlush(0);
}

function emptyQueue(): void {
  queue = [];
  queueAge += 1;
}

export function getLogRing(): readonly DiagRecord[] {
  finishLog();
  return ring.slice(-RING_SIZE);
}

export function subscribeLog(listener: (record: DiagRecord) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function clearLogRing(): void {
  finishLog();
  ring = [];
  emptyQueue();
}

/** Takes in a record that the platform's store already holds. */
export function addNativeRecord(record: DiagRecord): void {
  finishLog();
  if (level !== 'off') show(record);
}

export function logStats() {
  return { ...counts, queued: queue.length, ring: Math.min(ring.length, RING_SIZE), level };
}

export function startAction(kind: UserAction['kind']): string {
  actions += 1;
  action = { id: `a${actions}`, at: clock.pageNow(), kind };
  return action.id;
}

export function currentAction(): UserAction | undefined {
  return action && clock.pageNow() - action.at <= ACTION_LIVES_MS ? action : undefined;
}

export function getDiagLevel(): DiagLevel {
  return level;
}

export function isVerboseLogging(): boolean {
  return level === 'verbose';
}

export function isLoggingOn(): boolean {
  return level !== 'off';
}

/** `fromSink`: the platform's store changed it, and knows. */
export function setDiagLevel(next: DiagLevel, fromSink = false): void {
  const prev = level;
  if (next === prev) return;
  logEvent('app', 'level', { prev, next });
  level = next;
  setStored('diag_level', next);
  logEvent('app', 'level', { prev, next });
  if (!fromSink) sink?.setLevel(next).catch(() => {}); // it hears of it again at the next start
  if (next === 'off') emptyQueue();
}

function readLevel(): DiagLevel {
  const stored = getStored('diag_level');
  return stored === 'off' || stored === 'verbose' ? stored : 'normal';
}
