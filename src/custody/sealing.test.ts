import { expect, onTestFinished, test, vi } from 'vitest';
import { deriveByScript, type Derivation } from './derivation';
import { openSealed, sealText } from './sealing';
import { deriveFast } from './testStorage';

/** Works within the page, as a page without https has it. */
class TestWorker {
  onmessage?: (event: { data: unknown }) => void;
  onerror?: () => void;
  static isMissing = false;
  terminate = () => {};
  postMessage(work: Derivation): void {
    queueMicrotask(() => (TestWorker.isMissing ? this.onerror!() : this.onmessage!({ data: deriveByScript({ ...work, rounds: 1 }) })));
  }
}

test('what was sealed with https opens without it, and the other way round', async () => {
  deriveFast();
  const { subtle } = crypto;
  const withoutHttps = async <Result>(work: () => Promise<Result>) => {
    vi.stubGlobal('Worker', TestWorker);
    Object.defineProperty(crypto, 'subtle', { value: undefined, configurable: true });
    return work().finally(() => Object.defineProperty(crypto, 'subtle', { value: subtle, configurable: true }));
  };
  onTestFinished(() => void Reflect.deleteProperty(crypto, 'subtle')); // the one of the prototype shows again

  const [there, here] = [await sealText('legal winner', 'pässword'), await withoutHttps(() => sealText('thank year', 'pässword'))];
  expect([await openSealed(here, 'pässword'), await withoutHttps(() => openSealed(there, 'pässword'))]).toEqual(['thank year', 'legal winner']);
  expect(await withoutHttps(() => openSealed(there, 'password'))).toBeUndefined();

  // Nobody must be told that a right secret is wrong.
  TestWorker.isMissing = true;
  await expect(withoutHttps(() => openSealed(there, 'pässword'))).rejects.toThrow('Failed to fetch');
});
