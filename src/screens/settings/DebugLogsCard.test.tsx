import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { createWallet } from '../../connection/walletRegistry';
import { DebugLogsCard } from './DebugLogsCard';

const buttonsOf = (name: string) => [...document.querySelectorAll('button')].filter(({ textContent }) => textContent.startsWith(name));
const press = (name: string) => happen(() => buttonsOf(name)[0]!.click());
const switches = () => [...document.querySelectorAll('.switch > span')].map(({ firstChild }) => firstChild!.textContent);

async function open(): Promise<void> {
  await renderPage(<DebugLogsCard status={undefined} />);
  await press('Debug logs');
}

test('a browser has no engine whose log could be read', async () => {
  await open();
  expect(switches()).toEqual(['Sync', 'Sends', 'Taps & screens', 'App requests', 'App & performance']);
  expect(buttonsOf('Show engine logs')).toEqual([]);
});

test('what is copied holds the log of the engine once it was shown, without tokens', async () => {
  const token = createWallet();
  const commands: unknown[] = [];
  const lines = [{ at_unix_ms: 0, line: `[INFO] vesh_engine::node: wallet ${token}` }];
  vi.stubGlobal('veshDesktop', {
    async invoke(command: string, args: object) {
      commands.push([command, args]);
      return command === 'service_logs' ? lines : Promise.reject('Busy.');
    },
  });
  const writeText = vi.fn<(text: string) => Promise<void>>(async () => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  await open();
  await press('Copy');
  expect(writeText.mock.lastCall![0]).toMatch(/· desktop\n\n\(engine log not shown \/ not applicable\)$/);

  await happen(() => [...document.querySelectorAll<HTMLElement>('.switch input')].at(-1)!.click());
  expect(commands).toContainEqual(['set_engine_log_level', { verbose: true }]);
  expect(localStorage.getItem('wallet_embedded_debug')).toBe('1');
  await press('Show engine logs');
  await press('Copied');
  expect(writeText.mock.lastCall![0]).toMatch(/\n\n00:00:00 \[INFO\] vesh_engine::node: wallet \w{6}…\[redacted\]$/);
});
