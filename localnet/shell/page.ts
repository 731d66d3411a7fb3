import type { DesktopBridge } from '../../src/platform/desktopHostMessages';
import type { PhoneBridge } from '../../src/platform/phoneShellMessages';

export type ShellKind = 'desktop' | 'android' | 'ios';

/**
 * Puts a simulated shell's bridge on the page's global object. The page gets this function as text, so it can use
 * nothing that stands outside it.
 */
export function installBridge(kind: ShellKind, origin: string): void {
  const request = fetch.bind(globalThis); // the app will put one in its place that records requests
  const listeners = new Set<{ event: string; hear: (payload: unknown) => void }>();
  let connected: Promise<void> | undefined;

  async function call(name: string, args: object = {}): Promise<unknown> {
    const response = await request(`${origin}/shell/${name}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(args),
    });
    const { answer, error } = await response.json();
    if (response.status === 404) throw Object.assign(new Error(error), { code: 'UNIMPLEMENTED' });
    if (error !== undefined) throw new Error(error);
    return answer;
  }

  async function listen(event: string, hear: (payload: unknown) => void): Promise<() => void> {
    const listener = { event, hear };
    listeners.add(listener);
    connected ??= new Promise((open) => void follow(open));
    await connected;
    return () => void listeners.delete(listener);
  }

  /** Hears the process's events for as long as anybody wants them, also after it was started anew. */
  async function follow(open: () => void): Promise<void> {
    while (listeners.size > 0) {
      try {
        const { body } = await request(`${origin}/shell/events`);
        await read(body!.pipeThrough(new TextDecoderStream()).getReader(), open);
      } catch {
        // The process is not there: it may come back.
      }
      await new Promise((wake) => setTimeout(wake, 500));
    }
    connected = undefined;
  }

  async function read(reader: ReadableStreamDefaultReader<string>, open: () => void): Promise<void> {
    let text = '';
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      open();
      const lines = (text + value).split('\n');
      text = lines.pop()!;
      for (const line of lines.filter(Boolean)) {
        const { event, payload } = JSON.parse(line);
        tell(event, payload);
      }
    }
  }

  function tell(event: string, payload: unknown): void {
    for (const listener of listeners) if (listener.event === event) listener.hear(payload);
  }

  const desktop: DesktopBridge = {
    // A desktop host refuses with a plain text.
    invoke: (command, args) => call(command, args).catch((error: Error) => Promise.reject(error.message)),
    listen,
    openUrl: async (url) => void window.open(url, '_blank', 'noopener'),
  };

  /** What the page itself can do better than the process. */
  const inPage: Record<string, () => Promise<unknown>> = {
    'Clipboard.read': async () => ({ value: await navigator.clipboard.readText() }),
  };

  const registered = new Set<string>();
  const phone: PhoneBridge = {
    isNativePlatform: () => true,
    getPlatform: () => kind,
    registerPlugin(plugin) {
      if (registered.has(plugin)) throw new Error(`The plugin ${plugin} is registered already.`);
      registered.add(plugin);
      const addListener = async (event: string, hear: (payload: unknown) => void) => {
        const remove = await listen(`${plugin}.${event}`, hear);
        return { remove: async () => remove() };
      };
      return new Proxy(
        { addListener },
        {
          get(known, method) {
            if (method === 'addListener') return known.addListener;
            // With a method "then", the plugin would count as a promise.
            if (typeof method !== 'string' || method === 'then') return undefined;
            const name = `${plugin}.${method}`;
            return inPage[name] ?? ((args?: object) => call(name, args));
          },
        },
      );
    },
  };

  /** The phone's back button is Alt and the left arrow key. */
  function onKey(event: KeyboardEvent): void {
    if (!event.altKey || event.key !== 'ArrowLeft') return;
    event.preventDefault(); // the app decides where it goes
    tell('App.backButton', { canGoBack: history.length > 1 });
  }

  if (kind === 'desktop') {
    globalThis.veshDesktop = desktop;
  } else {
    globalThis.veshPhone = phone;
    globalThis.document?.addEventListener('keydown', onKey);
    globalThis.document?.addEventListener('visibilitychange', () => {
      document.dispatchEvent(new Event(document.hidden ? 'pause' : 'resume'));
    });
  }
}
