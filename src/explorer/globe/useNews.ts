// The line below the globe: the newest block, or now and then a quiet word when nothing happens.
import { useEffect, useRef, useState } from 'react';
import '../../i18n/en/pages';
import { type MessageKey, type MessageValues } from '../../i18n/translate';
import { clock, every } from '../../platform/clock';
import type { GlobeBlock } from './NetworkGlobe';

export interface Tag {
  text: MessageKey;
  values?: MessageValues;
  /** Leads to this block. */
  hash?: string;
}

const BLOCK_MS = 5_000;
const QUIET_MS = 4_000;
/** As long as somebody points at it, it is looked at again. */
const HELD_MS = 1_500;
const SILENCE_MS = 7_000;
const MOST_SEEN = 600;

interface Surroundings {
  /** New blocks have come. */
  onBlock: () => void;
  /** Whether somebody could read a quiet word now. */
  isSeen: () => boolean;
  /** Whether somebody points at the line. */
  isHeld: () => boolean;
}

export function useNews(blocks: readonly GlobeBlock[], surroundings: Surroundings): Tag | undefined {
  const [tag, setTag] = useState<Tag>();
  const past = useRef<{ seen: Set<string>; newest?: GlobeBlock; tagMs: number; blockTagMs: number }>({
    seen: new Set(),
    tagMs: -Infinity,
    blockTagMs: -Infinity,
  });
  const around = useRef(surroundings);
  useEffect(() => {
    around.current = surroundings;
  });

  useEffect(() => {
    const now = clock.pageNow();
    const { seen } = past.current;
    const isFirst = seen.size === 0;
    const fresh = blocks.filter(({ hash }) => !seen.has(hash));
    for (const { hash } of fresh) seen.add(hash);
    if (seen.size > MOST_SEEN) past.current.seen = new Set(blocks.map(({ hash }) => hash));
    const [newest] = fresh;
    if (isFirst || !newest) return;

    past.current.newest = newest;
    around.current.onBlock();
    if (wantsNoMotion() || around.current.isHeld() || now - past.current.blockTagMs < BLOCK_MS) return;
    past.current.blockTagMs = past.current.tagMs = now;
    setTag({ text: 'networkGlobe.blockTag', values: { blue: grouped(newest.blue), txs: newest.txs }, hash: newest.hash });
  }, [blocks]);

  useEffect(() => {
    const left = new AbortController();
    const speak = () => {
      const now = clock.pageNow();
      const isBusy = around.current.isHeld() || now - past.current.tagMs < SILENCE_MS;
      if (wantsNoMotion() || isBusy || !around.current.isSeen()) return;
      past.current.tagMs = now;
      const words = quietWords(past.current.newest);
      setTag(words[Math.floor(Math.random() * words.length)]);
    };
    void clock.sleep(QUIET_MS, left.signal).then(() => every(QUIET_MS, speak, left.signal));
    return () => left.abort();
  }, []);

  useEffect(() => {
    if (!tag) return undefined;
    const over = new AbortController();
    const remove = async () => {
      await clock.sleep(tag.hash ? BLOCK_MS : QUIET_MS, over.signal);
      while (around.current.isHeld() && !over.signal.aborted) await clock.sleep(HELD_MS, over.signal);
      if (!over.signal.aborted) setTag(undefined);
    };
    void remove();
    return () => over.abort();
  }, [tag]);

  return tag;
}

function quietWords(newest: GlobeBlock | undefined): readonly Tag[] {
  return [
    newest
      ? { text: 'networkGlobe.ambientCommitment', values: { blue: grouped(newest.blue) } }
      : { text: 'networkGlobe.ambientCommitmentBare' },
    { text: 'networkGlobe.ambientAnchor' },
    { text: 'networkGlobe.ambientWork' },
    { text: 'networkGlobe.ambientRelay' },
    newest ? { text: 'networkGlobe.ambientSealed', values: { txs: newest.txs } } : { text: 'networkGlobe.ambientSealedBare' },
    { text: 'networkGlobe.ambientPeers' },
  ];
}

/** The same in every language. */
const grouped = (score: number) => score.toLocaleString('en');

const wantsNoMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
