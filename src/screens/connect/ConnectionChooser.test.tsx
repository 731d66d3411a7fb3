import { beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { setWalletdBase } from '../../connection/walletdBase';
import { describeElement } from '../../diagnostics/collectors/describeElement';
import { nodeProfiles, walletdProfiles } from '../../stores/profiles';
import { ConnectionButton } from './ConnectionButton';

beforeEach(() => localStorage.clear());

const buttons = () => [...document.querySelectorAll('button')];

test('the log learns nothing of the services that the user has saved', async () => {
  walletdProfiles.save('nas.example', 'https://nas.example');
  walletdProfiles.save('attic.example', 'https://attic.example');
  setWalletdBase('https://nas.example');
  await happen(() => import('./ConnectionChooser'));
  await renderPage(<ConnectionButton />);
  await happen(() => buttons()[0]!.click());
  expect(buttons().map(({ textContent }) => textContent)).toEqual(expect.arrayContaining(['nas.example', 'Remove attic.example']));
  expect(JSON.stringify(buttons().map(describeElement))).not.toContain('example');
});

test('a desktop names the node that its service reads, and follows the host', async () => {
  const config = { base: 'http://127.0.0.1:8501', wallet_bearer: '', token: '', mode: 'remote', node_addr: '' };
  vi.stubGlobal('veshDesktop', {
    invoke: async (command: string, args: { nodeAddr?: string }) => {
      if (command === 'set_node_source') Object.assign(config, { mode: 'custom', node_addr: args.nodeAddr });
      return { ...config };
    },
  });
  nodeProfiles.save('Attic', '10.0.0.7:16110');
  await happen(() => import('./ConnectionChooser'));
  await renderPage(<ConnectionButton />);
  expect(buttons()[0]!.textContent).toBe('This computer');
  await happen(() => buttons()[0]!.click());
  await happen(() => buttons().find(({ textContent }) => textContent?.startsWith('Attic'))!.click());
  expect([buttons()[0]!.textContent, document.querySelector('[role=dialog]')]).toEqual(['Attic', null]);
});
