// How long the scan of the chain still takes, judged by how it went in the last two minutes.
import { useEffect, useRef, useState } from 'react';
import { clock } from '../platform/clock';

interface Sample {
  at: number;
  scanned: number;
}

const WINDOW_MS = 120_000;
const FEWEST_SAMPLES = 4;
const SHORTEST_MS = 20_000;
const FEWEST_RATES = 3;

/** Adds what has been scanned by now. A scan that went back begins anew. */
export function withSample(samples: readonly Sample[], sample: Sample): readonly Sample[] {
  const last = samples.at(-1);
  if (last && sample.scanned < last.scanned) return [sample];
  const all = last?.scanned === sample.scanned ? samples : [...samples, sample];
  const isOld = ({ at }: Sample, place: number) => sample.at - at > WINDOW_MS && all.length - place > 3;
  return all.slice(Math.max(0, all.findIndex((one, place) => !isOld(one, place))));
}

/** In seconds; undefined while there is too little to go by. The median rate: one slow stretch says little. */
export function secondsLeft(samples: readonly Sample[], total: number, now: number): number | undefined {
  const [first, last] = [samples[0], samples.at(-1)];
  if (!first || !last || samples.length < FEWEST_SAMPLES || now - first.at < SHORTEST_MS) return undefined;
  const rates = samples
    .slice(1)
    .map(({ at, scanned }, place) => ({ seconds: (at - samples[place]!.at) / 1_000, blocks: scanned - samples[place]!.scanned }))
    .filter(({ seconds, blocks }) => seconds > 0.5 && blocks > 0)
    .map(({ seconds, blocks }) => blocks / seconds)
    .sort((a, b) => a - b);
  if (rates.length < FEWEST_RATES) return undefined;
  return Math.round(Math.max(0, total - last.scanned) / rates[Math.floor(rates.length / 2)]!);
}

export function useSyncEta(scanned: number, total: number, active: boolean): number | undefined {
  const samples = useRef<readonly Sample[]>([]);
  const [eta, setEta] = useState<number>();
  const runs = active && total > 0;
  useEffect(() => {
    if (!runs) {
      samples.current = [];
      return;
    }
    const now = clock.now();
    samples.current = withSample(samples.current, { at: now, scanned });
    const isNew = samples.current.length === 1;
    setEta((before) => secondsLeft(samples.current, total, now) ?? (isNew ? undefined : before));
  }, [scanned, total, runs]);
  return runs ? eta : undefined;
}
