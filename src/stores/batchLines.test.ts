import { expect, test } from 'vitest';
import { batchLineText, parseBatchLines } from './batchLines';

const VESH = 100_000_000n;

test.for([
  ['vesh:a, 1.25', { to: 'vesh:a', amountSompi: (5n * VESH) / 4n, memo: '' }],
  [' vesh:a ,0.00000001, to Ann, with thanks ', { to: 'vesh:a', amountSompi: 1n, memo: 'to Ann, with thanks' }],
  ['vesh:a, 1, 5', { amountSompi: undefined, ambiguous: true }],
  ['vesh:a, 1,234.56', { amountSompi: undefined, ambiguous: true }], // not one coin, with a memo
  ['vesh:a, 1, 123456789', { amountSompi: VESH, memo: '123456789', ambiguous: false }],
  ['vesh:a, 1.0, 5', { amountSompi: VESH, memo: '5', ambiguous: false }],
  ['vesh:a', { amountSompi: undefined, ambiguous: false }],
  ['vesh:a, 0', { amountSompi: undefined }],
  ['vesh:a, 1.', { amountSompi: undefined }],
  ['vesh:a, .5', { amountSompi: undefined }],
  ['vesh:a, 1.123456789', { amountSompi: undefined }],
  ['vesh:a, -1', { amountSompi: undefined }],
  ['vesh:a, 1e3', { amountSompi: undefined }],
] as const)('reads "%s"', ([text, line]) => {
  expect(parseBatchLines(text)).toMatchObject([line]);
});

test('lines keep the number that they have in the text', () => {
  expect(parseBatchLines('vesh:a, 1\r\n\n ,\nvesh:b, 2').map(({ line }) => line)).toEqual([1, 4]);
});

test('an address that a mail has broken into two lines is whole again', () => {
  const lines = parseBatchLines('vesh:a\nvesh:b\r\nc, 2, see:x\r\ny, 1\nvesh:d, 3').map(({ line, to }) => [line, to]);
  expect(lines).toEqual([[1, 'vesh:a'], [2, 'vesh:bc'], [4, 'y'], [5, 'vesh:d']]);
});

test.for([
  { to: 'vesh:a', amountSompi: VESH, memo: '5, and more' },
  { to: 'vesh:a', amountSompi: VESH, memo: '234.56' },
  { to: 'vesh:a', amountSompi: 123_456_789n, memo: '' },
])('%o is written so that it reads back the same', (payment) => {
  expect(parseBatchLines(batchLineText(payment))).toMatchObject([payment]);
});
