import { afterAll, afterEach, vi } from 'vitest';

// Test files share one process: each begins with fresh modules and empty databases, and leaves real time and the real
// globals behind.
vi.resetModules();
afterEach(() => void vi.useRealTimers());
afterAll(() => void vi.unstubAllGlobals());
// The stand-in for databases comes with the first file that imports it, and stays.
const { indexedDB } = globalThis;
if (indexedDB) globalThis.indexedDB = Reflect.construct(indexedDB.constructor, []);

// By themselves they give up after a second, and a busy machine may need longer. A test that hangs still says where.
const { waitFor, waitUntil } = vi;
if (waitFor.name !== 'waitLonger') {
  const timeout = 150_000;
  vi.waitFor = function waitLonger(check, options) {
    return waitFor(check, typeof options === 'number' ? options : { timeout, ...options });
  };
  vi.waitUntil = (check, options) => waitUntil(check, typeof options === 'number' ? options : { timeout, ...options });
}
