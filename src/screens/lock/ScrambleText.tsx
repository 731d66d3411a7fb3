/*
 * Draws random signs in place of a text with an animation-frame loop and, once told to resolve,
 * uncovers one more place from the left at each step. When inactive, or when stillness is wanted,
 * it returns the plain text and starts no loop.
 */
import { useEffect, useState } from 'react';
import { wantsStillness } from '../../ui/appearance';

const SIGNS = '0123456789abcdef';
const STEP_MS = 45;

interface ScrambleTextProps {
  text: string;
  active: boolean;
  /** The text comes out, letter by letter. */
  resolve: boolean;
}

/** Signs that run in place of a text while something is being decrypted. */
export function ScrambleText({ text, active, resolve }: ScrambleTextProps) {
  const [shown, setShown] = useState(text);
  const moves = active && !wantsStillness();
  useEffect(() => {
    if (!moves) return undefined;
    let last = 0;
    let revealed = 0;
    let frame = requestAnimationFrame(function run(now) {
      // Without resolve this stays 0 and the loop runs until the cleanup. With resolve, 'abc' is
      // whole at step 3, and the loop ends after step 4.
      if (revealed > text.length) return;
      frame = requestAnimationFrame(run);
      // The next frame is already requested here, so skipping a step does not end the loop.
      if (now - last <= STEP_MS) return;
      last = now;
      if (resolve) revealed += 1;
      setShown(scramble(text, revealed));
    });
    return () => cancelAnimationFrame(frame);
  }, [text, moves, resolve]);
  if (!moves) return text;
  return (
    <>
      <span aria-hidden>{shown}</span>
      <span className="unseen">{text}</span>
    </>
  );
}

function scramble(text: string, revealed: number): string {
  const sign = () => SIGNS[Math.floor(Math.random() * SIGNS.length)]!;
  return Array.from(text, (letter, place) => (letter === ' ' || place < revealed ? letter : sign())).join('');
}
