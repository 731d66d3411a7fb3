import { afterAll, afterEach, vi } from 'vitest';

// Test files share one process: each begins with fresh modules, and leaves real time and the real globals behind.
vi.resetModules();
afterEach(() => void vi.useRealTimers());
afterAll(() => void vi.unstubAllGlobals());
