import { afterAll, expect, test, vi } from 'vitest';
import { installBridge } from '../../localnet/shell/page';
import { testNetwork } from '../../localnet/testNetwork';
import { scrubWalletTokens } from './engineLogs';

const network = await testNetwork();
afterAll(() => {
  globalThis.veshDesktop = undefined;
  globalThis.veshPhone = undefined;
});

test.for(['desktop', 'android', 'ios'] as const)("the engine's log of the %s can be read, without parts that are off", async (kind) => {
  globalThis.veshDesktop = undefined;
  installBridge(kind, network[kind]);
  vi.resetModules();
  const { phonePlugin } = await import('../platform/phoneShell');
  const { setLogPart } = await import('../platform/logParts');
  const { engineLogs } = await import('./engineLogs');
  if (kind !== 'desktop') {
    await phonePlugin('EmbeddedEngine').start({ nodeAddr: 'node.vesh.example:16110', fastSync: true, chainFilesUrl: '' });
  }
  const ofFiles = /\] vesh_engine::chain_files: /;
  expect(await engineLogs()).toMatch(ofFiles);
  setLogPart('files', false);
  expect(await engineLogs()).not.toMatch(ofFiles);
  expect(await engineLogs()).toMatch(/\] vesh_engine::spend: /);
  setLogPart('files', true);
});

test('a plain web page has no engine to read', async () => {
  globalThis.veshDesktop = undefined;
  globalThis.veshPhone = undefined;
  vi.resetModules();
  const { engineLogs } = await import('./engineLogs');
  expect(await engineLogs()).toBe('');
});

test('logs show only the beginnings of wallet tokens', () => {
  const token = 'abcdef0123456789';
  const text = `token=${token}99 token=${token.toUpperCase()} short=abcdef012345678`;
  const masked = 'token=abcdef…[redacted] token=ABCDEF…[redacted] short=abcdef012345678';
  expect(scrubWalletTokens(text, [token, `${token}99`, 'abcdef012345678'])).toBe(masked);
});
