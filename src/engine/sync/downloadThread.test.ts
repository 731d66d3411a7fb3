import { afterEach, expect, test, vi } from 'vitest';
import { replaceClock } from '../../platform/clock';
import { downloadsOn } from './downloadThread';

afterEach(() => {
  replaceClock();
  vi.unstubAllGlobals();
});

test('what a thread that never starts was to download comes all the same', async () => {
  replaceClock({ now: () => Date.now(), pageNow: () => performance.now(), sleep: (ms) => new Promise((wake) => setTimeout(wake, ms / 100)) });
  vi.stubGlobal('fetch', async () => new Response('blocks'));
  const thread = { postMessage() {}, terminate() {} } as unknown as Worker;
  const bytes = await downloadsOn(thread).download('https://gateway.example/blocks', { most: 100 });
  expect(new TextDecoder().decode(bytes)).toBe('blocks');
});
