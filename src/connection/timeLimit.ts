import { clock } from '../platform/clock';

/** Aborts its signal after some time, unless it is stopped or started anew before. */
export class TimeLimit {
  readonly #ms: number;
  readonly #expired = new AbortController();
  #timer = new AbortController();

  constructor(ms: number) {
    this.#ms = ms;
    this.#start();
  }

  get signal(): AbortSignal {
    return this.#expired.signal;
  }

  restart(): void {
    this.stop();
    this.#start();
  }

  stop(): void {
    this.#timer.abort();
  }

  /** Does not wait for the end. */
  expire(): void {
    this.#expired.abort();
  }

  #start(): void {
    const { signal } = (this.#timer = new AbortController());
    void clock.sleep(this.#ms, signal).then(() => signal.aborted || this.expire());
  }
}
