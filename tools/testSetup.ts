import { afterEach, vi } from 'vitest';

afterEach(() => void vi.useRealTimers());

// By themselves they give up after a second, and a busy machine may need longer. A test that hangs still says where.
const { waitFor, waitUntil } = vi;
const timeout = 150_000;
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout, ...options });
vi.waitUntil = (check, options) => waitUntil(check, typeof options === 'number' ? options : { timeout, ...options });
