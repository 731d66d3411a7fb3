import { describe, expect, test, vi } from 'vitest';
import {
  acceptPaymentLink,
  clearPendingWatch,
  deepLinkRoute,
  isKaspaAddress,
  isVeshAddress,
  MEMO_MAX_BYTES,
  parsePaymentUri,
  readPendingWatch,
  sanitizeText,
  shortAddress,
  statusNetwork,
  takePendingPaymentLink,
  truncateUtf8,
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

  test('waits for the wallet, which takes it once', () => {
    const heard = vi.fn<() => void>();
    addEventListener('vesh-payment-link', heard, { once: true });
    expect(acceptPaymentLink('nonsense')).toBe(false);
    expect(acceptPaymentLink(ADDRESS)).toBe(true);
    expect(heard).toHaveBeenCalledTimes(1);
    expect([takePendingPaymentLink(), takePendingPaymentLink()]).toEqual([ADDRESS, undefined]);
  });

  test('is refused when storage keeps an older one', () => {
    acceptPaymentLink(ADDRESS);
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('No room.', 'QuotaExceededError');
    });
    expect(acceptPaymentLink(`${ADDRESS}?amount=5`)).toBe(false);
  });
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

test.for([
  { text: ADDRESS, vesh: true, kaspa: false },
  { text: `torvanetest:${ADDRESS.slice(5)}`, vesh: true, kaspa: false },
  { text: ADDRESS.slice(0, 64), vesh: false, kaspa: false },
  { text: `kaspa:${ADDRESS.slice(5, 66)}`, vesh: false, kaspa: true },
  { text: `kaspa:${'b'.repeat(61)}`, vesh: false, kaspa: false },
])('$text is an address of Vesh: $vesh, of Kaspa: $kaspa', ({ text, vesh, kaspa }) => {
  expect([isVeshAddress(text), isKaspaAddress(text)]).toEqual([vesh, kaspa]);
});

test.for([
  { text: ` ${ADDRESS} `, uri: { address: ADDRESS } },
  { text: `${ADDRESS}?amount=.5&memo=for%20lunch&label=Ann`, uri: { address: ADDRESS, amount: '.5', memo: 'for lunch', label: 'Ann' } },
  { text: `${ADDRESS}?amount=1e5`, uri: { address: ADDRESS } },
  { text: `${ADDRESS}?amount=-1&memo=%E2%80%8B%E2%80%8D`, uri: { address: ADDRESS } },
  { text: `${ADDRESS}?amount=5.`, uri: { address: ADDRESS } },
])('$text asks for $uri', ({ text, uri }) => {
  expect(parsePaymentUri(text)).toEqual(uri);
});

test('texts from strangers lose what nobody sees', () => {
  expect(sanitizeText('\u202E evil\u200B\r\n\u0000  text\u0085 \uFEFF')).toBe('evil text');
});

test.for([
  { what: 'two-byte letters', text: 'é'.repeat(300), kept: 'é'.repeat(256) },
  { what: 'an emoji on the edge', text: `${'a'.repeat(510)}😀b`, kept: 'a'.repeat(510) },
  { what: 'a text that fits', text: `${'a'.repeat(508)}😀`, kept: `${'a'.repeat(508)}😀` },
])('a memo of $what is cut between characters', ({ text, kept }) => {
  expect(truncateUtf8(text, MEMO_MAX_BYTES)).toBe(kept);
});

test('an address is shown short by its ends', () => {
  expect(shortAddress(ADDRESS)).toBe('vesh:qpzry9x8gf2…2tvdw0');
  expect(shortAddress(`veshtest:${'q'.repeat(20)}`)).toBe(`veshtest:${'q'.repeat(20)}`);
});

test('a wallet is on the main network unless its status says otherwise', () => {
  expect([statusNetwork({ network: 'testnet' }), statusNetwork({}), statusNetwork(undefined)]).toEqual(['testnet', 'mainnet', 'mainnet']);
});
