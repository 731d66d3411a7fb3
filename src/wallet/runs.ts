// What screens see of a wallet's longer work. It outlives them: whoever comes back finds how it goes, or how it ended.
import { useSyncExternalStore } from 'react';

/** One for each wallet, by its token. */
export class Runs<Run> {
  readonly #runs = new Map<string, Run>();
  readonly #listeners = new Set<() => void>();

  get(token: string): Run | undefined {
    return this.#runs.get(token);
  }

  show(token: string, run: Run | undefined): void {
    if (run) this.#runs.set(token, run);
    else this.#runs.delete(token);
    for (const tell of this.#listeners) tell();
  }

  readonly #watch = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  use(token: string): Run | undefined {
    return useSyncExternalStore(this.#watch, () => this.get(token));
  }
}
