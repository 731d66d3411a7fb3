// What every simulated shell is made of: its methods, its events, and the script that brings both into the page.
import { EventEmitter, on } from 'node:events';
import { objectOf, Refusal, Reply, type Routes } from '../http';
import { installBridge, type ShellKind } from './page';

const SCRIPT = '/shell/bridge.js';

export interface Shell {
  /** All below /shell/. */
  routes: Routes;
  /** Address of the script that the page must run before its own. */
  script: string;
  /** The app's process on the device ends. */
  stop: () => Promise<void>;
}

/** What a shell answers to each name, or fails with a `Refusal`. */
export type Methods = Record<string, (args: never) => unknown>;

/** Tells all open pages. */
export class PageEvents {
  readonly #emitter = new EventEmitter().setMaxListeners(0);

  emit(event: string, payload: unknown): void {
    this.#emitter.emit('event', `${JSON.stringify({ event, payload })}\n`);
  }

  /** A page is open. */
  get heard(): boolean {
    return this.#emitter.listenerCount('event') > 0;
  }

  async *lines(gone: AbortSignal): AsyncGenerator<string> {
    const events = on(this.#emitter, 'event', { signal: gone });
    yield '\n'; // the page now knows that it will miss nothing
    for await (const [line] of events) yield line;
  }
}

export function newShell(kind: ShellKind, methods: Methods, events: PageEvents, stop: Shell['stop']): Shell {
  const routes: Routes = {
    [`GET ${SCRIPT}`]: () => new Reply(`(${String(installBridge)})('${kind}', '');`, 'text/javascript'),
    'GET /shell/events': ({ gone }) => new Reply(events.lines(gone), 'application/x-ndjson'),
    'POST /shell/*': async (call) => {
      const method = Object.hasOwn(methods, call.rest) ? methods[call.rest] : undefined;
      if (!method) throw new Refusal(404, `This shell has no "${call.rest}".`);
      try {
        return { answer: await method(objectOf(call) as never) };
      } catch (error) {
        // Not as a failed request: the browser would complain about it in the page's console.
        if (error instanceof Refusal) return { error: error.message };
        if (error instanceof TypeError) throw new Refusal(400, `"${call.rest}" does not take this: ${error.message}`);
        throw error;
      }
    },
  };
  return { routes, script: SCRIPT, stop };
}
