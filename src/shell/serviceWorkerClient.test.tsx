import { expect, test, vi } from 'vitest';
import { takeNewRelease } from '../platform/newRelease';
import { TestClock } from '../platform/testClock';
import { needingPage, setEngineBusy } from '../stores/engineBusy';
import { plugIn } from './plugs';
import { followReleases } from './serviceWorkerClient';

function pageWith(controller: object | null): () => void {
  const workers = Object.assign(new EventTarget(), { controller, register: async () => {} });
  vi.stubGlobal('navigator', { serviceWorker: workers });
  vi.stubGlobal('isSecureContext', true);
  return () => void workers.dispatchEvent(new Event('controllerchange'));
}

/** What the server gives as its start page. */
function serverHas(entry: string): void {
  vi.stubGlobal('fetch', async () => new Response(`<script type="module" src="/assets/${entry}.js"></script>`));
}

test('a new release reloads the page, but not during a payment, while a list is paid, nor with a text in a field', async () => {
  const time = new TestClock();
  const reload = vi.fn<() => void>();
  const release = pageWith({});
  serverHas('new');
  followReleases(reload);
  setEngineBusy(true);
  release();
  await time.pass(60_000);
  expect(reload).not.toHaveBeenCalled();

  let end = () => {};
  const work = needingPage(new Promise<void>((resolve) => (end = resolve)));
  setEngineBusy(false);
  await time.pass(60_000);
  expect(reload).not.toHaveBeenCalled();

  document.body.innerHTML = '<textarea>abandon</textarea>';
  end();
  await work;
  await time.pass(60_000);
  expect(reload).not.toHaveBeenCalled();

  document.body.innerHTML = '';
  await time.pass(60_000);
  expect(reload).toHaveBeenCalledOnce();
});

test('parts that the server lacks since a new release wait for the list that is paid', async () => {
  const time = new TestClock();
  const [reload, fail] = [vi.fn<() => void>(), vi.fn<() => void>()];
  vi.stubGlobal('location', { reload });
  serverHas('new');
  plugIn();
  let end = () => {};
  const work = needingPage(new Promise<void>((resolve) => (end = resolve)));
  for (const _part of ['Explore', 'Services']) {
    void takeNewRelease().then(fail);
    await time.pass(60_000);
  }
  expect(reload).not.toHaveBeenCalled();
  end();
  await work;
  await time.pass(1_000);
  expect(reload).toHaveBeenCalled();
  expect(fail).not.toHaveBeenCalled();
});

test('a page that came from the new release already stays', async () => {
  const time = new TestClock();
  const reload = vi.fn<() => void>();
  const release = pageWith({});
  serverHas('this');
  document.head.innerHTML = '<script type="module" src="/assets/this.js"></script>';
  followReleases(reload);
  release();
  await time.pass(60_000);
  document.head.innerHTML = '';
  expect(reload).not.toHaveBeenCalled();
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
