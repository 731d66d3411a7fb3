import { expect, onTestFinished, test, vi } from 'vitest';
import { walletdApi } from '../connection/endpoints';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { desktopServices } from './desktopServices';

const install = (invoke: (command: string, args?: object) => Promise<unknown>) => vi.stubGlobal('veshDesktop', { invoke });

test('outside the desktop app every control says so', async () => {
  await expect(desktopServices.config()).rejects.toThrow('This control is available in the desktop app.');
});

test.for([
  { call: () => desktopServices.logs('vesh-node'), sent: ['service_logs', { service: 'vesh-node', limit: 200 }] },
  { call: () => desktopServices.stopNode(), sent: ['stop_node', undefined] },
  { call: () => desktopServices.startNode('mining', true), sent: ['start_node_preset', { preset: 'mining', publicP2p: true }] },
  { call: () => desktopServices.setNodeOptions(true, 'mining'), sent: ['set_node_options', { preset: 'mining', publicP2p: true }] },
])('the host hears $sent', async ({ call, sent }) => {
  const invoke = vi.fn<(command: string, args?: object) => Promise<unknown>>(async () => 'done');
  install(invoke);
  expect(await call()).toBe('done');
  expect(invoke.mock.calls[0]).toStrictEqual(sent);
});

test.for([
  ['a reading', () => desktopServices.nodeStatus(), 10_000],
  ["the wallet's status", () => walletdApi.status(), 20_000],
] as const)('%s that the host never answers fails after a while', async ([, ask, withinMs]) => {
  const time = new TestClock();
  onTestFinished(() => replaceClock());
  install(() => new Promise(() => {}));
  const failure = ask().catch(({ message }: Error) => message);
  await time.pass(withinMs);
  expect(await failure).toContain('The services on this computer are not answering.');
});

test('what the host refuses reaches the user in its words', async () => {
  install(() => Promise.reject('The node is being updated.'));
  await expect(desktopServices.stopNode()).rejects.toThrow(new Error('The node is being updated.'));
});
