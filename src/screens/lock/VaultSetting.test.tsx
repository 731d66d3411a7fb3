/*
 * Checks which buttons the vault setting offers, and in which order, for each pairing of vault
 * state and key holder. A stubbed host answers with the state, and a stored device seed puts the
 * key in this app.
 */
import { expect, test, vi } from 'vitest';
import { renderPage } from '../../../tools/renderPage';
import { storeDeviceSeed } from '../../custody/deviceSeeds';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { VaultSetting } from './VaultSetting';

const HOST_BACKUP = ['Create backup file'];
const KEY_BACKUP = ['Create backup file', 'Restore from backup'];

test.for([
  ['plaintext', 'the host', ['Set a passphrase', ...HOST_BACKUP]],
  ['encrypted', 'the host', ['Lock wallet', ...HOST_BACKUP]],
  ['encrypted', 'this app', ['Lock wallet', ...KEY_BACKUP]],
  ['missing', 'the host', HOST_BACKUP],
  ['watchonly', 'this app', KEY_BACKUP],
] as const)('a vault that is %s, with the key in %s', async ([state, holder, offers]) => {
  vi.stubGlobal('veshDesktop', { invoke: async () => ({ state, unlocked: true }) });
  replaceLocks(pageLocks());
  if (holder === 'this app') await storeDeviceSeed('5eed'.repeat(16));
  const { host } = await renderPage(<VaultSetting />);
  // The component renders nothing until the host's status arrives, so the list is polled.
  // Comparing the whole list also catches a button too many.
  await vi.waitFor(() => expect([...host.querySelectorAll('button')].map(({ textContent }) => textContent)).toEqual(offers));
});
