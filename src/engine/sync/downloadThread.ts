// Has another thread download. The one that scans is busy for a fifth of a second at a time, and what comes would wait.
import type { Bytes } from '../../ledger/bytes';
import { clock } from '../../platform/clock';
import { type Downloads, downloadsHere, type Hears, type Reading } from './download';

type Asked = { id: number; url: string; reading: Reading } | { released: ArrayBuffer };
type Said = { id: number } & ({ count: number } | { bytes: Bytes } | { error: string });

interface Waiting extends Hears {
  take: (bytes: Bytes | Promise<Bytes>) => void;
  fail: (error: Error) => void;
  /** Downloads it on this thread. */
  here: () => Promise<Bytes>;
}

const TELL_EVERY_MS = 200;
const LATEST_START_MS = 10_000;

/** What that thread does with its messages. */
export function serveDownloads(say: (said: Said, moved: Transferable[]) => void) {
  return async ({ data: asked }: MessageEvent<Asked>): Promise<void> => {
    if ('released' in asked) {
      downloadsHere.release(new Uint8Array(asked.released));
      return;
    }
    const { id, url, reading } = asked;
    say({ id, count: 0 }, []); // this thread has started
    let toldAt = clock.pageNow();
    const onBytes = (count: number) => {
      if (clock.pageNow() - toldAt < TELL_EVERY_MS) return;
      toldAt = clock.pageNow();
      say({ id, count }, []);
    };
    try {
      const bytes = await downloadsHere.download(url, reading, { onBytes });
      say({ id, bytes }, [bytes.buffer as ArrayBuffer]);
    } catch (error) {
      say({ id, error: (error as Error).message }, []);
    }
  };
}

/** As long as that thread doesn't work, this one downloads. */
export function downloadsOn(thread: Worker): Downloads {
  const waiting = new Map<number, Waiting>();
  let lastId = 0;
  let isThere = false;
  let isBroken = false;
  thread.onmessage = ({ data: said }: MessageEvent<Said>) => {
    isThere = true;
    const download = waiting.get(said.id);
    if ('count' in said) {
      download?.onBytes?.(said.count);
      return;
    }
    waiting.delete(said.id);
    if ('bytes' in said) download?.take(said.bytes);
    else download?.fail(new Error(said.error));
  };
  const doWithout = () => {
    isBroken = true;
    thread.terminate();
    for (const { take, here } of waiting.values()) take(here());
    waiting.clear();
  };
  thread.onerror = doWithout;
  /** One that is made in the moment in which a new release takes over the page's files may never start, nor say so. */
  const checkStart = () => clock.sleep(LATEST_START_MS).then(() => isThere || doWithout());
  return {
    download(url, reading, hears = {}) {
      const here = () => downloadsHere.download(url, reading, hears);
      if (isBroken) return here();
      return new Promise((take, fail) => {
        const id = (lastId += 1);
        if (id === 1) void checkStart();
        waiting.set(id, { ...hears, take, fail, here });
        thread.postMessage({ id, url, reading } satisfies Asked);
      });
    },
    release({ buffer }) {
      if (!isBroken) thread.postMessage({ released: buffer as ArrayBuffer } satisfies Asked, [buffer as ArrayBuffer]);
    },
  };
}
