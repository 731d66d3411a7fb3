// Where a shell keeps the app's log: one JSON record in a line, in two files that take turns.
import { randomBytes } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { clock } from '../../src/platform/clock';
import type { DiagConfig, StoredLogStats } from '../../src/platform/desktopHostMessages';
import type { DiagLevel, DiagRecord } from '../../src/platform/eventLog';
import { StoredTexts, writeText } from './files';

/**
 * Keeps an append-only log in at most two files: when the newest has grown past a size, it
 * replaces the older one and a new one begins. A small table of texts in the same folder carries
 * the level, the salt and the marks of start and end from one process to the next. The constructor
 * reads the marks left by the process before and then sets its own, which close() turns into an
 * end mark. The shell's own records take the same way into the files as lines handed in from
 * outside.
 */
const MOST_BYTES = 4_000_000;

export class DiagnosticsStore {
  readonly #folder: string;
  readonly #settings: StoredTexts;
  readonly #onOwnLine: (line: string) => void;
  readonly #started = clock.now();
  /**
   * The numbers in #seq begin again with each instance, so a record needs this to be told from one
   * with the same number in an earlier run.
   */
  readonly #session = randomBytes(6).toString('hex');
  /** How the app's process before this one ended; `at` is its start when nobody saw the end. */
  readonly previousEnd: { at: number; clean: boolean } | undefined;
  #seq = 0;

  /** `onOwnLine` hears the records that the shell itself writes. */
  constructor(folder: string, onOwnLine: (line: string) => void) {
    this.#folder = folder;
    this.#onOwnLine = onOwnLine;
    this.#settings = new StoredTexts(join(folder, 'settings.json'));
    // Both marks must be read before this process writes its own "running" below, or each start
    // would look like one after a crash.
    const [running, ended] = [this.#settings.get('running'), this.#settings.get('ended')];
    // "running" goes first because "ended" stays in the table from an earlier clean close. Ended
    // at 4000, started again at 5000 and then killed: both are there, and the result is 5000, not
    // clean.
    if (running) this.previousEnd = { at: Number(running), clean: false };
    else if (ended) this.previousEnd = { at: Number(ended), clean: true };
    this.#settings.set('running', String(this.#started));
    if (!this.#settings.get('salt')) this.#settings.set('salt', randomBytes(16).toString('hex'));
  }

  /** The app ends as it should. */
  close(): void {
    this.#settings.remove('running');
    this.#settings.set('ended', String(clock.now()));
  }

  get config(): DiagConfig {
    return {
      salt: this.#settings.get('salt')!,
      level: this.#level,
      procUptimeMs: clock.now() - this.#started,
      startKind: 'cold',
      env: { shell: 'simulated' },
      prevUnclean: this.previousEnd?.clean === false,
    };
  }

  get #level(): DiagLevel {
    return (this.#settings.get('level') as DiagLevel | undefined) ?? 'normal';
  }

  setLevel(level: DiagLevel): void {
    this.#settings.set('level', level);
  }

  append(lines: readonly string[]): void {
    if (this.#level === 'off' || lines.length === 0) return;
    mkdirSync(this.#folder, { recursive: true });
    const [newest, older] = this.#files;
    // The size is checked before the write, so a file may pass the limit by one batch. The rename
    // drops what the older file held.
    if (existsSync(newest) && statSync(newest).size > MOST_BYTES) renameSync(newest, older);
    appendFileSync(newest, `${lines.join('\n')}\n`, { mode: 0o600 });
  }

  /** A record of the shell's own. */
  record(ev: string, fields: Record<string, string | number | boolean>): void {
    const now = clock.now();
    const line = JSON.stringify({
      t: new Date(now).toISOString(),
      m: now - this.#started,
      src: 'native',
      sid: this.#session,
      seq: (this.#seq += 1),
      lvl: 'info',
      cat: 'app',
      ev,
      ...fields,
    } satisfies DiagRecord);
    this.append([line]);
    this.#onOwnLine(line);
  }

  /** The header, then everything that is stored. Gives the file's path. */
  export(header: string): string {
    const path = join(this.#folder, 'exports', `vesh-diagnostics-${clock.now()}.jsonl`);
    // Oldest records come first this way. The reversal in place is harmless, since #stored builds
    // a new array each time.
    writeText(path, `${header}\n${this.#stored.reverse().map((file) => readFileSync(file, 'utf8')).join('')}`);
    return path;
  }

  get stats(): StoredLogStats {
    const files = this.#stored;
    return { files: files.length, bytes: files.reduce((total, file) => total + statSync(file).size, 0) };
  }

  clear(): void {
    // Settings and earlier exports stay. A file that doesn't exist is no error here.
    for (const file of this.#files) rmSync(file, { force: true });
  }

  /** The newest first. */
  get #files(): [string, string] {
    return [join(this.#folder, 'log.jsonl'), join(this.#folder, 'log-older.jsonl')];
  }

  get #stored(): string[] {
    return this.#files.filter((file) => existsSync(file));
  }
}
