import { expect, test, vi } from 'vitest';
import { setWalletdBase } from '../../connection/walletdBase';
import { createWallet } from '../../connection/walletRegistry';
import { settings } from '../../platform/settings';
import { networkPrivacySummary, walletCountText } from './settingsSummaries';

test.for([
  ['', 'Public'],
  ['https://service.example/daemon', 'Public'],
  ['http://abcdefghijklmnop.onion/daemon', 'Tor (.onion)'],
  ['http://192.168.1.5:8501', 'Custom'],
  ['https://mine.example/daemon', 'Custom'],
] as const)('the way to "%s" is called "%s"', ([base, name]) => {
  Object.assign(settings, { walletService: 'https://service.example/daemon' });
  setWalletdBase(base);
  expect(networkPrivacySummary()).toBe(name);
});

test("the desktop host's own service is not public, whatever its address", () => {
  vi.stubGlobal('veshDesktop', {});
  setWalletdBase('http://127.0.0.1:9000/daemon');
  expect(networkPrivacySummary()).toBe('Custom');
});

test('wallets are counted', () => {
  createWallet();
  expect(walletCountText()).toBe('1 wallet');
  createWallet();
  expect(walletCountText()).toBe('2 wallets');
});
