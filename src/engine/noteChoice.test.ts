import { expect, test } from 'vitest';
import { chooseNotes } from './noteChoice';

const VESH = 100_000_000n;
const notes = (...coins: bigint[]) => coins.map((value, place) => ({ value: value * VESH, place }));

test('a payment from many small notes begins only where the largest of them, in 24 parts, bring it to its end', () => {
  const all = notes(...Array<bigint>(1_000).fill(1n), ...Array<bigint>(5).fill(20n));
  const choose = (coins: bigint) => chooseNotes(all, { amount: coins * VESH, merge: false, partial: true });
  expect(choose(1_001n).notes).toHaveLength(38);
  expect(() => choose(1_002n)).toThrow('needs more than 38 input notes');
});

test.for([
  { taken: [0], coins: 1n, spent: [1] },
  { taken: [0, 1], coins: 1n, spent: [2] },
  { taken: [2], coins: 8n, spent: [1, 0] },
])('while another device is about to spend the notes $taken, $coins coins come from $spent', ({ taken, coins, spent }) => {
  const all = notes(5n, 5n, 50n);
  const wish = { amount: coins * VESH, merge: false, taken: all.filter(({ place }) => taken.includes(place)) };
  expect(chooseNotes(all, wish).notes.map(({ place }) => place)).toEqual(spent);
});
