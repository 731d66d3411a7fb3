import { expect, test, vi } from 'vitest';
import { TestClock } from '../platform/testClock';
import { setEngineBusy } from '../stores/engineBusy';
import { followReleases } from './serviceWorkerClient';

function pageWith(controller: object | null): () => void {
  const workers = Object.assign(new EventTarget(), { controller, register: async () => {} });
  vi.stubGlobal('navigator', { serviceWorker: workers });
  vi.stubGlobal('isSecureContext', true);
  return () => void workers.dispatchEvent(new Event('controllerchange'));
}

test('a new release reloads the page once, and not during a payment', async () => {
  const time = new TestClock();
  const reload = vi.fn<() => void>();
  const release = pageWith({});
  followReleases(reload);
  setEngineBusy(true);
  release();
  await time.pass(60_000);
  expect(reload).not.toHaveBeenCalled();
  setEngineBusy(false);
  await time.pass(1_000);
  release();
  await time.pass(60_000);
  expect(reload).toHaveBeenCalledOnce();
});

test('the first installation reloads nothing', async () => {
  const time = new TestClock();
  const reload = vi.fn<() => void>();
  const install = pageWith(null);
  followReleases(reload);
  install();
  await time.pass(60_000);
  expect(reload).not.toHaveBeenCalled();
});
