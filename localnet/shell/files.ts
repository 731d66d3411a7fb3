import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Undefined when there is no such file. */
export function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

/** Replaces the file as a whole, so that an end in the middle of it leaves the old one. Only the user may read it. */
export function writeText(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(`${path}.new`, text, { mode: 0o600 });
  renameSync(`${path}.new`, path);
}

/** A table of texts that survives the process. */
export class StoredTexts {
  readonly #path: string;
  readonly #texts: Map<string, string>;

  constructor(path: string) {
    this.#path = path;
    this.#texts = new Map(Object.entries(JSON.parse(readText(path) ?? '{}')));
  }

  get(key: string): string | undefined {
    return this.#texts.get(key);
  }

  keys(): string[] {
    return [...this.#texts.keys()];
  }

  set(key: string, value: string): void {
    this.#texts.set(key, value);
    this.#save();
  }

  remove(key: string): void {
    this.#texts.delete(key);
    this.#save();
  }

  #save(): void {
    writeText(this.#path, JSON.stringify(Object.fromEntries(this.#texts)));
  }
}
