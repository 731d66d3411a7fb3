import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { estimateProofMs, loadTimingSamples, recordTiming, TIMING_SAMPLES_MAX } from './timing';

const DAY_MS = 24 * 3_600_000;
const TOKEN = 'a'.repeat(32);

let time: TestClock;
beforeEach(() => (time = new TestClock()));
afterEach(() => replaceClock());

type Sample = readonly [notes: number, ms: number, warm?: boolean];

const estimate = (samples: readonly Sample[], notes: number, warm?: boolean) => {
  for (const [size, ms, wasWarm] of samples) recordTiming('prepare', TOKEN, size, ms, wasWarm);
  return estimateProofMs('prepare', TOKEN, notes, warm);
};

test.for<{ samples: readonly Sample[]; notes: number; warm?: boolean; ms: number | undefined; why: string }>([
  { samples: [], notes: 1, ms: undefined, why: 'nothing is known' },
  { samples: [[2, 10_000], [4, 20_000]], notes: 6, ms: 30_000, why: 'on the line' },
  { samples: [[1, 1_000], [2, 2_000], [3, 3_000]], notes: 5, ms: 5_000, why: 'on a line through zero' },
  { samples: [[2, 10_000], [4, 20_000]], notes: 38, ms: 80_000, why: 'no more than four times the longest' },
  { samples: [[4, 10_000], [4, 14_000]], notes: 6, ms: 16_800, why: 'from the median, as one size makes no line' },
  { samples: [[2, 20_000], [4, 10_000]], notes: 3, ms: 15_000, why: 'from the median, as the line falls' },
  { samples: [[10, 1_000]], notes: 1, ms: 250, why: 'never less than the shortest' },
  { samples: [[1, 1_000_000]], notes: 1, ms: undefined, why: 'too long to be a fair guess' },
  { samples: [[1, 9_000, true], [1, 30_000, false], [1, 20_000]], notes: 1, warm: true, ms: 9_000, why: 'as warm as those' },
  { samples: [[1, 30_000, false], [1, 20_000]], notes: 1, warm: true, ms: 20_000, why: 'as those of which nobody knows' },
  { samples: [[1, 30_000, false]], notes: 1, warm: true, ms: undefined, why: 'only cold ones are known' },
  { samples: [[1, 9_000]], notes: 0, ms: undefined, why: 'no job' },
])('$notes notes take $ms ms: $why', ({ samples, notes, warm, ms }) => {
  expect(estimate(samples, notes, warm)).toBe(ms);
});

describe('samples', () => {
  test('too short, too long or of nothing are not kept, and of the others the newest', () => {
    for (const ms of [249, 30 * 60_000 + 1, Number.NaN]) recordTiming('prepare', TOKEN, 1, ms);
    recordTiming('prepare', TOKEN, 0, 1_000);
    for (let notes = 1; notes <= TIMING_SAMPLES_MAX + 1; notes += 1) recordTiming('prepare', TOKEN, notes, 1_000);
    const kept = loadTimingSamples('prepare', TOKEN);
    expect(kept).toHaveLength(TIMING_SAMPLES_MAX);
    expect(kept[0]).toEqual({ notes: 2, ms: 1_000, at: time.now() });
    expect(loadTimingSamples('consolidate-pass', TOKEN)).toEqual([]);
  });

  test('count for thirty days', async () => {
    recordTiming('prepare', TOKEN, 1, 1_000);
    await time.pass(30 * DAY_MS);
    expect(loadTimingSamples('prepare', TOKEN)).toHaveLength(1);
    await time.pass(1);
    expect(loadTimingSamples('prepare', TOKEN)).toEqual([]);
  });

  test('in storage may be anything', () => {
    const at = [undefined, 0, time.now() + 2_000, 'yesterday'].map((when) => ({ notes: 1, ms: 1_000, at: when }));
    const stored = JSON.stringify([null, 5, { notes: '1', ms: 1_000 }, { notes: 1, ms: 1 }, ...at]);
    localStorage.setItem(`timing_prepare_${TOKEN}`, stored);
    expect(loadTimingSamples('prepare', TOKEN)).toEqual([{ notes: 1, ms: 1_000 }]);
  });
});
