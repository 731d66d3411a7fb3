import { afterEach, vi } from 'vitest';

// Test files share one process: each begins with fresh modules and leaves real time behind.
vi.resetModules();
afterEach(() => void vi.useRealTimers());
