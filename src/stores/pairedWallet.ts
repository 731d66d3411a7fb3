// A pairing link may bring a wallet along, and whoever made the link can spend what is sent there. So the user is asked
// first, whichever screen took the link: `shell/ConfirmPairing.tsx` shows the question.
import { onAppLock } from '../custody/vault';

/** Takes the answer, for as long as the question stands. */
let answer: ((isWanted: boolean) => void) | undefined;
const listeners = new Set<() => void>();

export const pairingQuestion = () => answer;

export function onPairingQuestion(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function wantsPairedWallet(): Promise<boolean> {
  answer?.(false);
  return new Promise((resolve) => {
    show((isWanted) => {
      show(undefined);
      resolve(isWanted);
    });
  });
}

/** Whoever opens the lock may know nothing of the link, and the screen that took it has gone. */
onAppLock(() => answer?.(false));

function show(next: typeof answer): void {
  answer = next;
  for (const listener of listeners) listener();
}
