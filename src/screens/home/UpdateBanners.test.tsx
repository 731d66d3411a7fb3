import { afterEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { replaceClock } from '../../platform/clock';
import { TestClock } from '../../platform/testClock';
import { nameScreens } from '../../ui/route';
import { UpdateBanners } from './UpdateBanners';

const OLD = { vesh_node: true, vesh_node_update_available: true, bridge_update_available: true };
const [NODE, BRIDGE] = ['Node update available', 'Update mining software'];

afterEach(() => replaceClock());

test('an update that no screen could install is not offered', async () => {
  const invoke = vi.fn<() => Promise<object>>(async () => ({ components: OLD }));
  vi.stubGlobal('veshDesktop', { invoke });
  const { host } = await renderPage(<UpdateBanners />);
  expect([host.textContent, invoke.mock.calls]).toEqual(['', []]);
  nameScreens(['/node', '/mine']); // for the tests below
});

test.for<[config: object, shown: string[]]>([
  [{ components: OLD, vesh_release: 'v9', bridge_release: 'b7' }, [NODE, 'Update to v9', BRIDGE, 'Update to b7']],
  [{ components: OLD }, [NODE, BRIDGE, 'Update to latest']],
  [{ components: { ...OLD, vesh_node: false } }, [BRIDGE]],
  [{ components: { vesh_node: true } }, []],
])('%o shows %o', async ([config, shown]) => {
  vi.stubGlobal('veshDesktop', { invoke: async () => config });
  const { host } = await renderPage(<UpdateBanners />);
  for (const text of shown) expect(host.textContent).toContain(text);
  for (const title of [NODE, BRIDGE]) expect(host.textContent.includes(title)).toBe(shown.includes(title));
});

test('a host that fails knows of no update, and is asked again', async () => {
  const time = new TestClock();
  let works = false;
  vi.stubGlobal('veshDesktop', { invoke: async () => (works ? { components: OLD } : Promise.reject('Busy.')) });
  const { host } = await renderPage(<UpdateBanners />);
  expect(host.textContent).toBe('');
  works = true;
  await happen(() => time.pass(60_000));
  expect(host.textContent).toContain(NODE);
  await happen(() => host.querySelector('button')!.click());
  expect(location.hash).toBe('#/node');
});
