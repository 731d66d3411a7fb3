import { vi } from 'vitest';

/** For tests: a page that stops after so many more changes of storage. */
export interface TestPage {
  changesLeft: number;
}

/** Web storage for tests. It can be full, and the page that changes it can stop between any two changes. */
export class TestStorage {
  #items = new Map<string, string>();
  page: TestPage = { changesLeft: Infinity };
  isFull = false;

  get length(): number {
    return this.#items.size;
  }

  key = (place: number) => [...this.#items.keys()][place] ?? null;
  getItem = (key: string) => this.#items.get(key) ?? null;

  setItem = (key: string, value: string): void => {
    if (this.isFull && value.length > (this.#items.get(key)?.length ?? 0)) {
      throw new DOMException('The quota has been exceeded.', 'QuotaExceededError');
    }
    if (this.#countChange()) this.#items.set(key, value);
  };

  removeItem = (key: string): void => {
    if (this.#items.has(key) && this.#countChange()) this.#items.delete(key);
  };

  clear = (): void => this.#items.clear();

  #countChange(): boolean {
    this.page.changesLeft -= 1;
    return this.page.changesLeft >= 0;
  }

  /** For looking on without a trace. */
  get items(): readonly [string, string][] {
    return [...this.#items];
  }
  set items(items: readonly (readonly [string, string])[]) {
    this.#items = new Map(items);
  }
}

/** One round of key derivation in place of 600,000, until the test is over. */
export function deriveFast(): void {
  const deriveKey = crypto.subtle.deriveKey.bind(crypto.subtle);
  vi.spyOn(crypto.subtle, 'deriveKey').mockImplementation((method, ...rest) =>
    deriveKey({ ...(method as Pbkdf2Params), iterations: 1 }, ...rest),
  );
}
