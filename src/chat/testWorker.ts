// For tests: the key module in the page, behind the same messages as its worker, and a web socket that jsdom can use.
import { vi } from 'vitest';
import { WebSocket } from 'ws';
import type { KeyCall } from './keyMessages';
import { keyModule } from './keyModule';

export function chatInPage(): void {
  vi.stubGlobal('WebSocket', WebSocket);
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      constructor() {
        super();
        setTimeout(() => this.#say({}));
      }
      async postMessage({ id, name, args }: KeyCall) {
        const work = keyModule[name] as (...given: unknown[]) => unknown;
        try {
          const result = await work(...args);
          this.#say({ id, result });
        } catch (error) {
          this.#say({ id, error: String(error) });
        }
      }
      terminate() {}
      #say(data: object) {
        this.dispatchEvent(new MessageEvent('message', { data }));
      }
    },
  );
}
