// How much a wallet pays to itself in one transaction, so that it comes to hold as many notes as its user wants. The
// wallet service takes the smallest notes that suffice, so the amount says which ones are spent.
import { feeForInputs } from '../ledger/fees';

/** Fewest notes that a merge spends. */
export const MIN_MERGE_INPUTS = 3;
/** Two notes can be made of this much, each worth twice the fee of spending it. */
export const SPLITTABLE_SOMPI = 15_000_000n;

export interface NotesNow {
  /** All that the wallet has. */
  notes: number;
  /** Those of them that can be spent, and what they hold. */
  spendable: number;
  spendableSompi: bigint;
  /** What the smallest of these hold, in that order: as many as fit into one transaction. */
  smallest: readonly bigint[];
}

/** Nothing when there are too few notes to merge. */
export function amountToMerge({ notes, spendable, spendableSompi, smallest }: NotesNow, hold: number): bigint | undefined {
  const surplus = notes - hold;
  if (surplus < 1 || smallest.length < MIN_MERGE_INPUTS) return undefined;
  if (surplus === 1) return inTwo(smallest.slice(0, MIN_MERGE_INPUTS));

  const most = Math.min(smallest.length, surplus + 1);
  // As many notes are still to come of those that can be spent, each with about the same in it.
  const wanted = BigInt(Math.max(1, hold - (notes - spendable)));
  let count = MIN_MERGE_INPUTS;
  while (count < most && sum(smallest.slice(0, count)) * wanted < spendableSompi) count += 1;
  if (spendable - count < MIN_MERGE_INPUTS) count = most; // the rest could not be merged any more
  // Nor could two notes ever become one: three are left in place of them.
  if (hold === 1 && notes - count === 1 && count > MIN_MERGE_INPUTS) count -= 1;
  return inOne(smallest.slice(0, count));
}

/** Those that hold no more than half of the money together. */
export function withinHalf(smallest: readonly bigint[], spendableSompi: bigint): readonly bigint[] {
  const tooMany = smallest.findIndex((_, index) => 2n * sum(smallest.slice(0, index + 1)) > spendableSompi);
  return tooMany < 0 ? smallest : smallest.slice(0, tooMany);
}

/** Makes two of the smallest note, or of the smallest few where it is too small. Nothing when all are. */
export function amountToSplit({ smallest }: NotesNow): bigint | undefined {
  if (smallest[0] && smallest[0] >= SPLITTABLE_SOMPI) return inTwo(smallest.slice(0, 1));
  const counts = smallest.map((_, index) => index + 1);
  const count = counts.find((some) => inOne(smallest.slice(0, some)) >= 2n * SPLITTABLE_SOMPI);
  return count === undefined ? undefined : inTwo(smallest.slice(0, count));
}

/** All that these notes can pay: nothing comes back as change. */
function inOne(notes: readonly bigint[]): bigint {
  return sum(notes) - BigInt(feeForInputs(notes.length));
}

/** Half of that, or just too much for fewer notes. The change is the second note. */
function inTwo(notes: readonly bigint[]): bigint {
  const [half, tooMuch] = [inOne(notes) / 2n, inOne(notes.slice(0, -1)) + 1n];
  return half > tooMuch ? half : tooMuch;
}

export const sum = (amounts: readonly bigint[]) => amounts.reduce((total, amount) => total + amount, 0n);
