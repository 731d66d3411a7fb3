/*
 * Checks the lists of named endpoints: how entries are cleaned when typed or read, how many a list
 * takes, and how old mining entries move to a list of their own. Saving an address again changes
 * its entry and takes no new place. Tests write to localStorage directly where they need contents
 * from before the app ran.
 */
import { expect, test, vi } from 'vitest';
import { kaspaNodeProfiles, miningNodeProfiles, nodeProfiles, walletdProfiles } from './profiles';

const addresses = (store: typeof nodeProfiles) => store.load().map(({ address }) => address);

test('an address is kept once, as it was typed last', () => {
  const first = walletdProfiles.save('  Home  ', ' wallet.example:8501 ', ' secret ');
  expect(first).toMatchObject({ name: 'Home', address: 'wallet.example:8501', bearer: 'secret' });
  expect(first!.id).toMatch(/^endpoint-[0-9a-f]{1,8}$/);
  // Only the case of the address differs, so the entry keeps its id and takes the new name and
  // spelling; a blank bearer clears the old one.
  const again = walletdProfiles.save('Office', 'WALLET.example:8501', '  ');
  expect(again).toEqual({ id: first!.id, name: 'Office', address: 'WALLET.example:8501' });
  expect(walletdProfiles.load()).toEqual([again]);
  walletdProfiles.remove(first!.id);
  expect(walletdProfiles.load()).toEqual([]);
});

// The limit of 32 counts whole characters: 31 letters and one fox fit, though the fox takes two
// units of a JavaScript string.
test.for([
  ['  ', 'My node'],
  ['n'.repeat(40), 'n'.repeat(32)],
  [`${'n'.repeat(31)}🦊🦊`, `${'n'.repeat(31)}🦊`],
] as const)('"%s" is stored as "%s"', ([typed, name]) => {
  expect(kaspaNodeProfiles.save(typed, '10.0.0.1:16110')?.name).toBe(name);
});

test('a full list says so, and still renames', () => {
  for (let n = 1; n <= 20; n += 1) kaspaNodeProfiles.save(`Node ${n}`, `10.0.0.${n}:16110`);
  expect(kaspaNodeProfiles.save('One more', '10.0.0.21:16110')).toBeUndefined();
  expect(kaspaNodeProfiles.save('Renamed', '10.0.0.20:16110')?.name).toBe('Renamed');
  expect(kaspaNodeProfiles.load()).toHaveLength(20);
});

test('what storage holds is made sound', () => {
  const good = { id: 'endpoint-1', name: 'Home', address: 'wallet.example' };
  const stored = [null, { ...good, bearer: 5 }, { id: 'endpoint-2' }, good];
  localStorage.setItem('vesh_walletd_profiles_v1', JSON.stringify(stored));
  expect(walletdProfiles.load()).toEqual([good]);
  localStorage.setItem('vesh_walletd_profiles_v1', '{}');
  expect(walletdProfiles.load()).toEqual([]);
});

test('an endpoint that storage refuses lasts until the page is left', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  expect(kaspaNodeProfiles.save('Home', '10.0.0.1:16110')).toBeDefined();
  expect(addresses(kaspaNodeProfiles)).toEqual(['10.0.0.1:16110']);
  // The entry lives in memory here, where clearing localStorage would not reach it, so the test
  // removes it itself.
  kaspaNodeProfiles.remove(kaspaNodeProfiles.load()[0]!.id);
});

test('nodes for mining move to their own list, as far as it has room', () => {
  for (let n = 1; n <= 19; n += 1) miningNodeProfiles.save(`Miner ${n}`, `miner${n}.example`);
  const old = (address: string) => ({ id: address, name: 'Mining node', address });
  const home = { id: 'home', name: 'Home', address: 'home.example' };
  // One place of twenty is free. The first old entry is in the mining list already, but for its
  // capitals, and needs none; the second takes the place; the third waits in its old list until
  // another is free.
  const stored = [home, old('MINER1.example'), old('second.example'), old('third.example')];
  localStorage.setItem('vesh_node_profiles_v1', JSON.stringify(stored));

  expect(addresses(nodeProfiles)).toEqual(['home.example', 'third.example']);
  expect(addresses(miningNodeProfiles)).toHaveLength(20);
  expect(addresses(miningNodeProfiles).at(-1)).toBe('second.example');

  miningNodeProfiles.remove(miningNodeProfiles.load()[0]!.id);
  expect(addresses(miningNodeProfiles).at(-1)).toBe('third.example');
  expect(addresses(nodeProfiles)).toEqual(['home.example']);
});
