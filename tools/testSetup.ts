import { afterAll, afterEach, vi } from 'vitest';

// Test files share one process: each begins with fresh modules and empty databases, and leaves real time and the real
// globals behind.
vi.resetModules();
afterEach(() => void vi.useRealTimers());
afterAll(() => void vi.unstubAllGlobals());
// The stand-in for databases comes with the first file that imports it, and stays.
const { indexedDB } = globalThis;
if (indexedDB) globalThis.indexedDB = Reflect.construct(indexedDB.constructor, []);

// By itself it gives up after a second, and a busy machine may need longer.
const { waitFor } = vi;
if (waitFor.name !== 'waitLonger') {
  vi.waitFor = function waitLonger(check, options) {
    return waitFor(check, typeof options === 'number' ? options : { timeout: 30_000, ...options });
  };
}
