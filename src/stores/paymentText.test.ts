/*
 * Holds the reading and cleaning of payment texts to exact results at their limits: address
 * lengths, pasted line breaks, amounts in odd notations, memos cut by bytes.
 */
import { expect, test } from 'vitest';
import {
  isKaspaAddress,
  isVeshAddress,
  MEMO_MAX_BYTES,
  parsePaymentUri,
  sanitizeText,
  shortAddress,
  tidyAddress,
  truncateUtf8,
} from './paymentText';

/**
 * Eighty characters after the prefix, the most that isVeshAddress takes; slice(0, 64) below leaves
 * 59, one too few.
 */
const ADDRESS = `vesh:${'qpzry9x8gf2tvdw0'.repeat(5)}`;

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
  ADDRESS.toUpperCase(),
  `${ADDRESS.slice(0, 40)}\r\n  ${ADDRESS.slice(40)}\n`,
  `\uFEFF${ADDRESS.replace('vesh:', 'Vesh:\u00AD')}\u200B`,
])('%j is an address', (text) => {
  expect(tidyAddress(text)).toBe(ADDRESS);
});

test.for([ADDRESS.replace('z', 'b'), `to ${ADDRESS}`, 'Legal winner '])('%j stays as it is, or a key in the wrong field would not be known as one', (text) => {
  expect(tidyAddress(text)).toBe(text);
});

// An amount must end in a digit and may hold one point: ".5" passes, "5." and "1e5" do not. A memo
// of two invisible marks is empty once cleaned, so its key is left out.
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

// At two bytes each, 256 of the 300 letters fill 512 bytes. After 510 bytes a four-byte emoji does
// not fit, and the "b" behind it must not slip in either.
test.for([
  { what: 'two-byte letters', text: 'é'.repeat(300), kept: 'é'.repeat(256) },
  { what: 'an emoji on the edge', text: `${'a'.repeat(510)}😀b`, kept: 'a'.repeat(510) },
  { what: 'a text that fits', text: `${'a'.repeat(508)}😀`, kept: `${'a'.repeat(508)}😀` },
])('a memo of $what is cut between characters', ({ text, kept }) => {
  expect(truncateUtf8(text, MEMO_MAX_BYTES)).toBe(kept);
});

// Twenty characters after the prefix still count as short; the cut begins at 21.
test('an address is shown short by its ends', () => {
  expect(shortAddress(ADDRESS)).toBe('vesh:qpzry9x8gf2…2tvdw0');
  expect(shortAddress(`veshtest:${'q'.repeat(20)}`)).toBe(`veshtest:${'q'.repeat(20)}`);
});
