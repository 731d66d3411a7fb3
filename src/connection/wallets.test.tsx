import { afterEach, describe, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import type { WalletStatus } from './serviceRecords';
import { isRemovedWallet, reviveWalletToken } from './removedWallets';
import { cachedStatus, cacheStatus } from './statusCache';
import {
  desktopRemoteBase,
  isLocalWalletd,
  normalizeBase,
  setDesktopRemoteBase,
  setWalletdBase,
  setWalletdBearer,
  walletdBase,
  walletdBearer,
} from './walletdBase';
import {
  createWallet,
  listWallets,
  nextWalletNumber,
  previousWalletToken,
  removeWallet,
  selectWallet,
  setWalletLabel,
  upsertWallet,
  useWallets,
} from './walletRegistry';
import { activeWalletToken, adoptWalletToken, ensureWalletToken } from './walletTokens';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);

afterEach(() => replaceClock());

const refuseWrites = () =>
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });

/** What another tab of this browser has written. */
function fromOtherTab(key: string, value: string): void {
  localStorage.setItem(key, value);
  dispatchEvent(new StorageEvent('storage', { key, newValue: value }));
}

describe('the wallet service', () => {
  test.for([
    [{}, 'http://localhost/daemon'],
    [{ location: { origin: 'null' } }, 'http://127.0.0.1:8501'],
    [{ veshDesktop: {} }, 'http://127.0.0.1:8501'],
  ] as const)('of a page with %o is %s', ([page, base]) => {
    for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value);
    expect(walletdBase()).toBe(base);
  });

  test.for([
    ['https://wallet.example/daemon//', 'https://wallet.example/daemon/'],
    [' https://wallet.example ', 'https://wallet.example'],
    ['   ', 'http://localhost/daemon'],
  ] as const)('typed as "%s" is %s', ([typed, base]) => {
    setWalletdBase('https://before.example');
    setWalletdBase(typed);
    expect(walletdBase()).toBe(base);
  });

  test('has a credential, or none', () => {
    setWalletdBearer(' secret ');
    expect(walletdBearer()).toBe('secret');
    setWalletdBearer(' ');
    expect(walletdBearer()).toBe('');
  });

  test.for([
    ['http://127.0.0.1:8501', true],
    ['https://localhost/daemon', true],
    ['http://[::1]', true],
    ['http://localhost.example', false],
    ['https://wallet.example/?http://127.0.0.1', false],
  ] as const)('%s is on this machine: %s', ([base, local]) => {
    setWalletdBase(base);
    expect(isLocalWalletd()).toBe(local);
  });

  test('of the desktop is on this machine unless another is chosen', () => {
    vi.stubGlobal('veshDesktop', {});
    setWalletdBase('https://wallet.example');
    expect(isLocalWalletd()).toBe(true);
    setDesktopRemoteBase('https://wallet.example/');
    expect(desktopRemoteBase()).toBe('https://wallet.example');
    expect(isLocalWalletd()).toBe(false);
  });

  test('is compared without regard to how it was typed', () => {
    expect(normalizeBase(' HTTPS://Wallet.Example/daemon// ')).toBe('https://wallet.example/daemon');
    expect(normalizeBase()).toBe('');
  });
});

describe('a token', () => {
  test('is made once, and never from guessable chance', () => {
    vi.spyOn(Math, 'random').mockReturnValue(0);
    const token = ensureWalletToken();
    expect(token).toMatch(/^[0-9a-f]{32}$/);
    expect(ensureWalletToken()).toBe(token);
    expect(createWallet()).not.toBe(token);
  });

  test('is not made at all without a cryptographic source', () => {
    vi.stubGlobal('crypto', undefined);
    expect(ensureWalletToken).toThrow(TypeError);
    expect(activeWalletToken()).toBeUndefined();
  });

  test('outlives storage that refuses it, until the page is left', () => {
    refuseWrites();
    const token = ensureWalletToken();
    expect(ensureWalletToken()).toBe(token);
    expect(localStorage).toHaveLength(0);
  });

  test.for([
    [` ${A.toUpperCase()} `, A],
    ['AbcdefghijXYZ0123456', 'AbcdefghijXYZ0123456'],
    ['propertyIsEnumerable', 'propertyIsEnumerable'],
    ['abcdefghijklmno', undefined], // 15
    ['a'.repeat(129), undefined],
    ['abcdefgh-ijklmnopq', undefined],
  ] as const)('typed as "%s" is adopted as %s', ([typed, adopted]) => {
    expect(adoptWalletToken(typed)).toBe(adopted);
    expect(activeWalletToken()).toBe(adopted);
  });
});

describe('the registry', () => {
  const labels = () => listWallets().map(({ label }) => label);

  test.for([
    [[], 1],
    [['Savings'], 2],
    [['Wallet 1', 'Wallet 2'], 3],
    [['Wallet 7'], 8],
  ] as const)('after wallets %o comes number %d', ([names, next]) => {
    expect(nextWalletNumber(names.map((label) => ({ token: label, label })))).toBe(next);
  });

  test('takes in what statuses tell, and writes only news', () => {
    upsertWallet(A);
    upsertWallet(A, 'vesh:one', 'HTTPS://wallet.example/');
    const before = listWallets();
    upsertWallet(A, 'vesh:one', 'https://wallet.example');
    upsertWallet(A);
    expect(listWallets()).toBe(before);
    expect(before).toEqual([{ token: A, label: 'Wallet 1', address: 'vesh:one', base: 'https://wallet.example' }]);
  });

  test('renames, and keeps the old name when there is no new one', () => {
    upsertWallet(A);
    setWalletLabel(A, ' Savings ');
    setWalletLabel(A, '  ');
    expect(labels()).toEqual(['Savings']);
  });

  test('forgets a removed wallet, which may still answer, until it is brought back', () => {
    upsertWallet(A);
    removeWallet(A);
    upsertWallet(A);
    expect(listWallets()).toEqual([]);
    expect(JSON.stringify(localStorage)).not.toContain(A); // whoever has the token can read the wallet
    adoptWalletToken(A);
    upsertWallet(A);
    expect(labels()).toEqual(['Wallet 1']);
  });

  test('knows the last 20 removed', () => {
    const tokens = Array.from({ length: 21 }, (_, n) => `removedwallet${n + 100}`);
    tokens.forEach(removeWallet);
    removeWallet(tokens[1]!);
    removeWallet(`${tokens[1]}again`);
    expect(tokens.filter((token) => !isRemovedWallet(token))).toEqual([tokens[0], tokens[2]]);
  });

  test('hides what an earlier version has removed, also in a tab that is still open, and keeps no token of it', async () => {
    upsertWallet(A);
    upsertWallet(B);
    removeWallet(B);
    localStorage.setItem('wallets_v1', JSON.stringify([A, B].map((token) => ({ token, label: 'Removed' }))));
    localStorage.setItem('wallets_removed_v1', JSON.stringify([...JSON.parse(localStorage.getItem('wallets_removed_v1')!), A]));
    expect(listWallets()).toEqual([]);
    await Promise.resolve();
    expect(localStorage.getItem('wallets_removed_v1')).not.toContain(A);
    expect([isRemovedWallet(A), isRemovedWallet(B)]).toEqual([true, true]);
  });

  test('remembers the wallet before a switch', () => {
    selectWallet(A);
    expect(previousWalletToken()).toBeUndefined();
    selectWallet(B);
    selectWallet(B);
    expect(previousWalletToken()).toBe(A);
    expect(activeWalletToken()).toBe(B);
  });

  test.for([
    ['not json', []],
    ['{"token":"x"}', []],
    ['null', []],
    [`[null, {"label":"Lost"}, {"token":"${A}"}, {"token":"${B}","label":"Mine","address":7}]`, ['Wallet 3', 'Mine']],
  ] as const)('makes the best of stored %s', ([stored, expected]) => {
    localStorage.setItem('wallets_v1', stored);
    localStorage.setItem('wallets_removed_v1', stored);
    expect(labels()).toEqual(expected);
  });

  test('tells every screen and tab about each change', async () => {
    function Names() {
      return useWallets().map(({ label }) => label).join(', ');
    }
    const { host } = await renderPage(<Names />);
    const changes: [work: () => void, names: string][] = [
      [() => upsertWallet(A), 'Wallet 1'],
      [() => setWalletLabel(A, 'Savings'), 'Savings'],
      [() => createWallet(false), 'Savings, Wallet 2'],
      [() => removeWallet(A), 'Wallet 2'],
      [() => upsertWallet(A), 'Wallet 2'],
      [() => (reviveWalletToken(A), upsertWallet(A)), 'Wallet 2, Wallet 3'],
      [() => fromOtherTab('wallets_v1', `[{"token":"${B}","label":"Other"}]`), 'Other'],
    ];
    for (const [work, names] of changes) {
      await happen(work);
      expect(host.textContent).toBe(names);
    }
  });

  test('says when another wallet is in use', () => {
    const heard = vi.fn<() => void>();
    addEventListener('wallets-changed', heard);
    const token = ensureWalletToken();
    expect(heard).toHaveBeenCalledTimes(1);
    selectWallet(token === A ? B : A);
    expect(heard).toHaveBeenCalledTimes(2);
    removeEventListener('wallets-changed', heard);
  });
});

describe('the last status', () => {
  const status: WalletStatus = { has_wallet: true, address: 'vesh:one', balance_sompi: '500', note_count: 1 };

  test('is written at once when it tells news, else every five seconds', async () => {
    const time = new TestClock();
    const progress = () => cachedStatus()?.scanned_blocks;
    cacheStatus({ ...status, scanned_blocks: 1 });
    await time.pass(1_000);
    cacheStatus({ ...status, scanned_blocks: 2 });
    expect(progress()).toBe(1);
    cacheStatus({ ...status, scanned_blocks: 3, note_count: 2 });
    expect(progress()).toBe(3);
    await time.pass(6_000);
    cacheStatus({ ...status, scanned_blocks: 4, note_count: 2 });
    expect(progress()).toBe(4);
  });

  test('comes back without what was true only then', () => {
    cacheStatus({ ...status, warming: true, warming_pct: 40, warming_eta_secs: 9, error: 'node is slow' });
    expect(cachedStatus()).toEqual({ ...status, warming: false, error: null });
  });

  test('still says how far the chain was read, while a service opens the wallet and does not', () => {
    cacheStatus({ ...status, scanned_blocks: 700, chain_len: 900, birthday: 100 });
    cacheStatus({ ...status, loading: true, synced: false, scanned_blocks: 0, chain_len: 0 });
    expect(cachedStatus()).toMatchObject({ loading: true, scanned_blocks: 700, chain_len: 900, birthday: 100 });
    cacheStatus({ ...status, synced: true, scanned_blocks: 0 });
    expect(cachedStatus()?.scanned_blocks).toBe(0);
  });

  test('belongs to its wallet', () => {
    selectWallet(A);
    cacheStatus(status);
    selectWallet(B);
    expect(cachedStatus()).toBeUndefined();
    selectWallet(A);
    expect(cachedStatus()?.address).toBe('vesh:one');
  });

  test.for(['', 'null', '[]', '{"has_wallet":true}', '{"has_wallet":true,"address":5}', '{"address":"vesh:one"}'])(
    'stored as %s is none',
    (stored) => {
      localStorage.setItem('status_cache_default', stored);
      expect(cachedStatus()).toBeUndefined();
    },
  );

  test('without a wallet is not kept', () => {
    cacheStatus({ ...status, has_wallet: false });
    cacheStatus({ has_wallet: true });
    expect(cachedStatus()).toBeUndefined();
  });
});
