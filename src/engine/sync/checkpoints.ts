// What the sync worker keeps of a wallet between two starts: its scan, sealed by the engine with the viewing key, and the
// newest spend anchor. The page only deletes here.
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import type { Bytes } from '../../ledger/bytes';
import { randomHex } from '../../platform/random';
import type { Engine } from '../scanEngine';

const DATABASE = 'vesh-web-engine';
const STORE = 'checkpoints';

/** Names a wallet's checkpoint without naming the wallet. */
export function checkpointId(fvkHex: string): string {
  return bytesToHex(sha256(hexToBytes(fvkHex)).subarray(0, 16));
}

const anchorKey = (id: string) => `${id}:anchor`;
/** Changes when the checkpoint is forgotten: workers that began before must not bring theirs back. */
const lifeKey = (id: string) => `${id}:life`;

/**
 * Forgets a wallet's scan, for a new one or for good. The address suffices: the key may be gone by then. Workers that still
 * run, in whatever tab, save nothing of it any more.
 */
export async function forgetCheckpoints(address: string): Promise<void> {
  try {
    const id = await withStore('readonly', (store) => store.get(address));
    if (typeof id !== 'string') return;
    await withStore('readwrite', (store) => {
      for (const key of [id, anchorKey(id), lifeKey(id)]) store.delete(key);
      return store.delete(address);
    });
  } catch {
    // A browser that lets nothing be read has kept nothing.
  }
}

/** One wallet's place, for one worker. */
export class Checkpoints {
  readonly #id: string;
  readonly #life: Promise<string | undefined>;
  #isSaver = false;
  /** What another tab's turn has kept from being saved. */
  #held: Engine | undefined;
  /** Lets the next tab save. */
  #giveWay = () => {};
  #last: Promise<unknown> = Promise.resolve();

  constructor(id: string, address: string, signal: AbortSignal) {
    this.#id = id;
    this.#life = this.#begin(address).catch(() => undefined);
    void this.#waitForTurn(signal);
  }

  async #begin(address: string): Promise<string> {
    const fresh = randomHex(8);
    const life = await withStore('readwrite', (store) => {
      const asked = store.get(lifeKey(this.#id));
      asked.onsuccess = () => {
        if (typeof asked.result === 'string') return;
        store.put(fresh, lifeKey(this.#id));
        store.put(this.#id, address);
      };
      return asked;
    });
    return typeof life === 'string' ? life : fresh;
  }

  /** Each tab scans for itself, and the first one saves. */
  async #waitForTurn(signal: AbortSignal): Promise<void> {
    const untilEnd = new Promise<void>((end) => {
      signal.addEventListener('abort', () => end());
      this.#giveWay = () => {
        this.#isSaver = false;
        end();
      };
    });
    const { locks } = globalThis.navigator ?? {};
    const save = () => {
      this.#isSaver = true;
      if (this.#held) void this.save(this.#held);
      this.#held = undefined;
      return untilEnd;
    };
    // Pages without https have no locks: there, the last one to save wins.
    await (locks ? locks.request(`scan_${this.#id}`, save) : save());
  }

  async load(): Promise<Bytes | undefined> {
    try {
      const value: unknown = await withStore('readonly', (store) => store.get(this.#id));
      return value instanceof ArrayBuffer ? new Uint8Array(value) : value instanceof Uint8Array ? value : undefined;
    } catch {
      return undefined; // the chain is read from its start
    }
  }

  /** False when the browser refuses, as private windows and full disks do. */
  save(engine: Engine): Promise<boolean> {
    // One after the other: a payment must not be forgotten by a scan that began to save before it.
    const saved = this.#last.then(() => {
      if (this.#isSaver) return this.#put(this.#id, engine.checkpoint());
      this.#held = engine;
      return true;
    });
    this.#last = saved;
    return saved;
  }

  async loadAnchor(): Promise<string | undefined> {
    const text: unknown = await withStore('readonly', (store) => store.get(anchorKey(this.#id)));
    return typeof text === 'string' ? text : undefined;
  }

  saveAnchor = (text: string) => this.#put(anchorKey(this.#id), text);

  async #put(key: string, value: Bytes | string): Promise<boolean> {
    try {
      const life = await this.#life;
      const current = await withStore('readwrite', (store) => {
        const asked = store.get(lifeKey(this.#id));
        asked.onsuccess = () => {
          if (asked.result === life) store.put(value, key);
        };
        return asked;
      });
      // Forgotten meanwhile: whoever has begun anew saves from now on.
      if (current !== life) this.#giveWay();
      return life !== undefined;
    } catch {
      return false;
    }
  }
}

/** The first request of a transaction, which has ended when this answers. */
async function withStore<Result>(mode: IDBTransactionMode, ask: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
  const database = await new Promise<IDBDatabase>((done, fail) => {
    const opening = indexedDB.open(DATABASE, 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    opening.onsuccess = () => done(opening.result);
    opening.onerror = () => fail(opening.error);
  });
  try {
    const transaction = database.transaction(STORE, mode);
    const request = ask(transaction.objectStore(STORE));
    await new Promise<void>((done, fail) => {
      transaction.oncomplete = () => done();
      transaction.onabort = () => fail(transaction.error);
    });
    return request.result;
  } finally {
    database.close();
  }
}
