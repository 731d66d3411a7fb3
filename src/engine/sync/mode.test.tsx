import { expect, test, vi } from 'vitest';
import { Driver } from './driver';
import { walletInBrowser } from './mode';

test('a tab whose wallet runs here ends it when another tab has chosen another service', async () => {
  localStorage.setItem('wallet_browser_engine', '1');
  const stop = vi.spyOn(Driver.prototype, 'stop');
  await walletInBrowser.status('a'.repeat(32)); // no wallet yet
  window.dispatchEvent(new StorageEvent('storage', { key: 'lang' }));
  expect(stop).not.toHaveBeenCalled();

  localStorage.removeItem('wallet_browser_engine');
  window.dispatchEvent(new StorageEvent('storage', { key: 'wallet_browser_engine' }));
  await vi.waitFor(() => expect(stop).toHaveBeenCalled());
});

test('full storage is told of: the next page would know nothing of the choice', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  await expect(walletInBrowser.setOn(true)).rejects.toThrow('would not store the setting');
  expect(walletInBrowser.isOn()).toBe(false);
});
