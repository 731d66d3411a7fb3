// A payment as the send sheet sees it: prepared while the user reads, then made, with whatever has to be asked or said.
import { useEffect, useRef, useState } from 'react';
import { type SamePayment, sendKeyOf } from '../../stores/unknownSubmits';
import { type AheadPrepare, aheadMatches, type SendProgress, type SendStage } from '../../wallet/pipeline';
import type { Payer } from './spendingKey';
import { prepareAhead, type SendOutcome, submitSend } from './submitSend';

/** What the user has read and may confirm: that is paid, whatever comes into the form meanwhile. */
export interface Review {
  order: SamePayment;
  payer: Payer;
  /** When it was opened, in milliseconds. */
  at: number;
}

export interface Running {
  stage?: SendStage;
  progress?: SendProgress;
}

export function useSending(review: Review | undefined) {
  const [running, setRunning] = useState<Running>();
  const [error, setError] = useState('');
  /** The payment that does not fit into one transaction. */
  const [tooLarge, setTooLarge] = useState('');
  /** The recovery phrase, once it is asked for. */
  const [seed, setSeed] = useState<string>();
  const isSending = useRef(false); // a second press may come before the button is drawn anew
  const inParts = review !== undefined && sendKeyOf(review.order) === tooLarge;
  const takeAhead = useAhead(running || inParts ? undefined : review);

  /** Undefined while another one runs. `onProgress` hears of it also when this sheet is gone. */
  async function send(
    { order, payer, at }: Review,
    { warm, onProgress }: { warm: boolean; onProgress: (running: Running) => void },
  ): Promise<SendOutcome | undefined> {
    if (isSending.current) return undefined;
    isSending.current = true;
    const show = (now: Running) => {
      setRunning(now);
      onProgress(now);
    };
    show({});
    setError('');
    const outcome = await submitSend(order, {
      payer,
      reviewedAt: at,
      warm,
      typedSeed: seed ?? '',
      inParts,
      ahead: takeAhead(),
      onStage: (stage, progress) => show({ stage, progress }),
    });
    isSending.current = false;
    setRunning(undefined);
    setSeed(outcome.end === 'locked' ? (seed ?? '') : undefined);
    if (outcome.end === 'fragmented') setTooLarge(sendKeyOf(order));
    if (outcome.end !== 'sent') setError(outcome.message);
    return outcome;
  }

  /** It may fit now. */
  function tryWhole(): void {
    setTooLarge('');
    setError('');
  }
  return { running, error, clearError: () => setError(''), seed, setSeed, inParts, tryWhole, send };
}

/** Has what is reviewed prepared. Gives the function that takes the result, once. */
function useAhead(review: Review | undefined): () => AheadPrepare | undefined {
  const ahead = useRef<AheadPrepare>(undefined);
  useEffect(() => {
    if (!review || aheadMatches(ahead.current, review.order)) return undefined;
    const closed = new AbortController();
    void prepareAhead(review.order, review.payer, closed.signal).then((prepared) => {
      if (prepared) ahead.current = prepared;
    });
    return () => closed.abort();
  }, [review]);
  return () => {
    const taken = ahead.current;
    ahead.current = undefined;
    return taken;
  };
}
