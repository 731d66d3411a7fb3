import { expect, test, vi } from 'vitest';
import { desktopServices } from './desktopServices';

const install = (invoke: (command: string, args?: object) => Promise<unknown>) => vi.stubGlobal('veshDesktop', { invoke });

test('outside the desktop app every control says so', async () => {
  await expect(desktopServices.config()).rejects.toThrow('This control is available in the desktop app.');
});

const dual = { stratumPort: 5_555, veshPayout: 'vesh:a', kaspaPayout: 'kaspa:b', kaspaMode: 'local', minShareDiff: 8_192, veshMode: 'local' };

test.for([
  { call: () => desktopServices.logs('vesh-node'), sent: ['service_logs', { service: 'vesh-node', limit: 200 }] },
  { call: () => desktopServices.stopNode(), sent: ['stop_node', undefined] },
  { call: () => desktopServices.startNode('mining', true), sent: ['start_node_preset', { preset: 'mining', publicP2p: true }] },
  { call: () => desktopServices.setNodeOptions(true, 'mining'), sent: ['set_node_options', { preset: 'mining', publicP2p: true }] },
  {
    call: () => desktopServices.startSolo(5_555, 'vesh:a', 64, 'custom', '10.0.0.2:16110'),
    sent: [
      'start_solo_mining',
      { stratumPort: 5_555, payoutAddress: 'vesh:a', minShareDiff: 64, veshMode: 'custom', veshNodeAddr: '10.0.0.2:16110' },
    ],
  },
  { call: () => desktopServices.startDual(5_555, 'vesh:a', 'kaspa:b', 'local'), sent: ['start_dual_mining', dual] },
  {
    call: () => desktopServices.startDual(5_555, 'vesh:a', 'kaspa:b', 'custom', '10.0.0.3:16110'),
    sent: ['start_dual_mining', { ...dual, kaspaMode: 'custom', kaspaNodeAddr: '10.0.0.3:16110' }],
  },
])('the host hears $sent', async ({ call, sent }) => {
  const invoke = vi.fn<(command: string, args?: object) => Promise<unknown>>(async () => 'done');
  install(invoke);
  expect(await call()).toBe('done');
  expect(invoke.mock.calls[0]).toStrictEqual(sent);
});

test('what the host refuses reaches the user in its words', async () => {
  install(() => Promise.reject('The node is being updated.'));
  await expect(desktopServices.stopNode()).rejects.toThrow(new Error('The node is being updated.'));
});
