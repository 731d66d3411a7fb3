import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const [A, B, C] = ['a1', 'b2', 'c3'].map((pair) => pair.repeat(16)) as [string, string, string];
/** The key of C cannot be read now. */
const LOCK = JSON.stringify({ wallets: { [C]: {} } });
const SENTENCE = /^Waiting for this phone's keychain/;
const ownStorage = Object.getOwnPropertyDescriptors(Storage.prototype);
const keychain = new Map<string, string>();
/** What becomes of each question to the keychain. */
let trouble: (question: string) => Promise<unknown> | void;

const SecureStore = {
  keys: async () => (await trouble('keys'), { keys: [...keychain.keys()] }),
  get: async ({ key }: { key: string }) => (await trouble(key), { value: keychain.get(key) }),
  set: async ({ key, value }: { key: string; value: string }) => (await trouble('set'), void keychain.set(key, value)),
  remove: async ({ key }: { key: string }) => (await trouble('remove'), void keychain.delete(key)),
};

/** The phone had three wallets when the system threw its web storage away. The list in the keychain knows one of them. */
beforeEach(() => {
  keychain.clear();
  keychain.set(`device_seed_${A}`, 'seed of A').set(`device_seed_${B}`, 'seed of B');
  keychain.set('app_lock_v2', LOCK).set('wallets_v1', JSON.stringify([{ token: A, label: 'Savings' }]));
  trouble = () => {};
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => 'ios', registerPlugin: () => SecureStore });
  vi.spyOn(console, 'warn').mockReturnValue();
  document.body.innerHTML = '<div id="boot-splash"><p>Private</p></div>';
});
afterEach(() => void Object.defineProperties(Storage.prototype, ownStorage));

/** Each start is a page of its own. */
async function start() {
  Object.defineProperties(Storage.prototype, ownStorage);
  vi.resetModules();
  const { TestClock } = await import('../platform/testClock');
  const time = new TestClock();
  const { bringBackEvicted } = await import('./evictedKeys');
  const { listWallets } = await import('../connection/walletRegistry');
  let state = 'waits';
  bringBackEvicted().then(() => (state = 'goes on'), () => (state = 'goes on without'));
  return {
    pass: (ms: number) => time.pass(ms),
    state: () => state,
    wallets: () => listWallets().map(({ label }) => label),
    splash: () => document.querySelector('#boot-splash p')!.textContent,
  };
}

const hang = () => new Promise(() => {});
const refuse = () => Promise.reject(new Error('The phone is locked.'));
/** Each question is answered only when it is asked for the second time. */
function onSecondAsking(first: () => Promise<unknown>): typeof trouble {
  const asked = new Set<string>();
  return (question) => (asked.has(question) ? undefined : (asked.add(question), first()));
}

test.for([
  ['answers', () => {}],
  ['refuses each question once', onSecondAsking(refuse)],
  ['loses each question once', onSecondAsking(hang)],
] as const)('all wallets come back from a keychain that %s, also those that its list lacks', async ([, how]) => {
  trouble = how;
  const app = await start();
  await app.pass(5_000);
  expect([app.state(), app.wallets(), localStorage.getItem('wallet_token')]).toEqual(['goes on', ['Savings', 'Wallet 2', 'Wallet 3'], A]);
});

test.for([
  ['refuses', () => refuse()],
  ['is silent', () => hang()],
  ['keeps one key back', (question: string) => (question === `device_seed_${B}` ? hang() : undefined)],
] as const)('with nothing else here, the start waits for a keychain that %s, and touches neither side', async ([, how]) => {
  trouble = how;
  const before = [...keychain];
  const app = await start();
  await app.pass(9_000);
  expect(app.splash()).toBe('Private');
  await app.pass(60_000);
  expect([app.state(), localStorage.length, [...keychain]]).toEqual(['waits', 0, before]);
  expect(app.splash()).toMatch(SENTENCE);

  trouble = () => {}; // the phone was unlocked
  await app.pass(2_000);
  expect([app.state(), app.wallets()]).toEqual(['goes on', ['Savings', 'Wallet 2', 'Wallet 3']]);
});

test('a phone with a wallet goes on after 10 s, and nothing comes back after that', async () => {
  localStorage.setItem('app_lock_v2', LOCK);
  localStorage.setItem(`device_seed_${A}`, 'seed of A');
  trouble = hang;
  const app = await start();
  await app.pass(11_000);
  expect([app.state(), app.splash()]).toEqual(['goes on without', 'Private']);

  localStorage.removeItem(`device_seed_${A}`);
  localStorage.setItem('contacts_', 'new');
  trouble = () => {};
  await app.pass(2_000);
  expect(localStorage.getItem(`device_seed_${B}`)).toBeNull();
  // Changes are copied from now on, and the ones from before are made up for.
  localStorage.removeItem('contacts_');
  await app.pass(0);
  expect([...keychain.keys()]).toEqual([`device_seed_${B}`, 'app_lock_v2', 'wallets_v1']);
});

test('one key that can never be read does not keep the others from being copied', async () => {
  localStorage.setItem(`device_seed_${A}`, 'seed of A');
  trouble = (question) => (question === `device_seed_${B}` ? hang() : undefined);
  const app = await start();
  await app.pass(11_000);
  localStorage.setItem(`device_seed_${C}`, 'new');
  await app.pass(0);
  expect(keychain.get(`device_seed_${C}`)).toBe('new');
});

test.for([
  ['refuses', refuse],
  ['is silent', hang],
] as const)('what is removed while the keychain %s does not come back at the next start', async ([, how]) => {
  const app = await start();
  await app.pass(0);
  trouble = how;
  for (const key of Object.keys(localStorage)) localStorage.removeItem(key);
  await app.pass(0);
  trouble = () => {};
  const next = await start();
  await next.pass(0);
  expect([next.wallets(), [...keychain.keys()]]).toEqual([[], []]);
});

test('a wallet that came back is in use, not the token that a request has made; one from a pairing link stays', async () => {
  const { adoptWalletToken, ensureWalletToken } = await import('../connection/walletTokens');
  ensureWalletToken();
  const app = await start();
  await app.pass(0);
  expect(localStorage.getItem('wallet_token')).toBe(A);

  const paired = 'd4'.repeat(16);
  adoptWalletToken(paired);
  await (await start()).pass(0);
  expect(localStorage.getItem('wallet_token')).toBe(paired);
});

test('a removed wallet stays away, though the keychain has kept its key', async () => {
  const { hideWallet } = await import('../connection/removedWallets');
  hideWallet(B);
  keychain.set('wallets_removed_v1', localStorage.getItem('wallets_removed_v1')!);
  localStorage.clear();
  const app = await start();
  await app.pass(0);
  expect(app.wallets()).toEqual(['Savings', 'Wallet 2']);
});

const missing = () => Promise.reject(Object.assign(new Error('There is no such plugin.'), { code: 'UNIMPLEMENTED' }));
test.for([
  ['refuses it as missing', () => ({ keys: missing })],
  ['knows none of its methods', () => ({})],
] as const)('without a keychain the start goes on at once: the shell %s', async ([, registerPlugin]) => {
  vi.stubGlobal('veshPhone', { isNativePlatform: () => true, getPlatform: () => 'ios', registerPlugin });
  const app = await start();
  await app.pass(0);
  expect([app.state(), app.splash()]).toEqual(['goes on without', 'Private']);
});
