import { describe, expect, test, vi } from 'vitest';
import {
  acceptPaymentLink,
  clearPendingWatch,
  clearSession,
  deepLinkRoute,
  readPendingWatch,
  takePendingPaymentLink,
  takesLaunchLink,
  validPaymentLink,
} from './links';

const ADDRESS = `vesh:${'qpzry9x8gf2tvdw0'.repeat(5)}`;
const KEY = 'AB'.repeat(96);

describe('a link to watch a wallet', () => {
  const open = (hash: string) => history.replaceState(null, '', `/?from=mail#${hash}`);

  test.for([
    { birthday: '123.9', from: 123 },
    { birthday: '-5', from: 0 },
    { birthday: 'abc', from: 0 },
    { birthday: 'Infinity', from: 0 },
  ])('with b=$birthday is scanned from $from, and leaves the address bar', ({ birthday, from }) => {
    open(`/watch?key=${KEY}&b=${birthday}`);
    const pending = { key: KEY.toLowerCase(), birthday: from };
    expect(readPendingWatch()).toEqual(pending);
    expect(location.href).toBe('http://localhost/?from=mail#/');
    expect(readPendingWatch()).toEqual(pending); // after a reload
    clearPendingWatch();
    expect(readPendingWatch()).toBeUndefined();
  });

  test('whose key is too short is none', () => {
    const hash = `/?key=${KEY.slice(1)}`;
    open(hash);
    expect(readPendingWatch()).toBeUndefined();
    expect(location.hash).toBe(`#${hash}`);
  });

  test.for(['{', 'null', '[]', `{"key":5}`])('parked as %s is none', (parked) => {
    open('/');
    sessionStorage.setItem('vesh_pending_view_key', parked);
    expect(readPendingWatch()).toBeUndefined();
  });
});

describe('a payment link', () => {
  const memo = `${ADDRESS}?memo=Tom%26Ann%3D5`;

  test.for([
    { what: 'an address', text: ` ${ADDRESS} `, link: ADDRESS },
    { what: 'an encoded link behind the protocol', text: `web+vesh:${encodeURIComponent(memo)}`, link: memo },
    { what: 'a plain link behind the protocol', text: `web+vesh:${memo}`, link: memo },
    { what: 'bad encoding', text: 'web+vesh:%E0%A4%A', link: undefined },
    { what: 'capitals', text: ADDRESS.toUpperCase(), link: undefined },
    { what: '1024 characters', text: `${ADDRESS}?memo=`.padEnd(1_024, 'a'), link: `${ADDRESS}?memo=`.padEnd(1_024, 'a') },
    { what: '1025 characters', text: `${ADDRESS}?memo=`.padEnd(1_025, 'a'), link: undefined },
    { what: 'another site', text: 'https://vesh.example/?payment=1', link: undefined },
  ])('with $what', ({ text, link }) => {
    expect(validPaymentLink(text)).toBe(link);
  });

  test('waits in its own tab for the wallet, which takes it once', () => {
    localStorage.setItem('vesh_pending_payment_v1', `${ADDRESS}?memo=old`); // for all tabs
    expect(takePendingPaymentLink()).toBeUndefined();
    const heard = vi.fn<() => void>();
    addEventListener('vesh-payment-link', heard, { once: true });
    expect(acceptPaymentLink('nonsense')).toBe(false);
    expect(acceptPaymentLink(ADDRESS)).toBe(true);
    expect(heard).toHaveBeenCalledTimes(1);
    expect(localStorage.getItem('vesh_pending_payment_v1')).toBeNull();
    expect([takePendingPaymentLink(), takePendingPaymentLink()]).toEqual([ADDRESS, undefined]);
  });

  test('is refused when storage has no room', () => {
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('No room.', 'QuotaExceededError');
    });
    expect(acceptPaymentLink(`${ADDRESS}?amount=5`)).toBe(false);
  });
});

test('the link that opened the app is taken once, also when everything else in the tab is forgotten', () => {
  expect([takesLaunchLink(ADDRESS), takesLaunchLink(ADDRESS)]).toEqual([true, false]);
  clearSession();
  expect([takesLaunchLink(ADDRESS), takesLaunchLink('vesh-wallet://mine')]).toEqual([false, true]);
});

test.for([
  { link: 'vesh-wallet://mine', route: '/mine' },
  { link: 'vesh-wallet://receive/?from=widget', route: '/?tab=receive' },
  { link: 'vesh-wallet://settings', route: undefined },
  { link: 'https://mine', route: undefined },
  { link: ADDRESS, route: undefined },
])('$link opens $route', ({ link, route }) => {
  expect(deepLinkRoute(link)).toBe(route);
});
