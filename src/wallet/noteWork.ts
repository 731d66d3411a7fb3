// Payments, merges and the wallet's own tidying up want the same notes: one at a time for each wallet, across all tabs.
import '../i18n/en/app-send';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { withLock } from '../platform/lock';
import { engineBusy, setEngineBusy } from '../stores/engineBusy';

/** So long nobody wonders what it waits for. */
const SHORT_MS = 300;

const lockOf = (token: string) => `notes_${token}`;
let isTidying = false;

/**
 * What the user has started: from now until its end this page stays, and starts nothing else. `onWait` is told what it
 * waits for.
 */
export async function runExclusive<Result>(
  token: string,
  work: () => Promise<Result>,
  onWait: (note: string) => void = () => {},
): Promise<Result> {
  setEngineBusy(true);
  const waiting = new AbortController();
  const explain = () => waiting.signal.aborted || onWait(t(isTidying ? 'send.finishingMerge' : 'noncustodial.waitingPrevious'));
  void clock.sleep(SHORT_MS, waiting.signal).then(explain);
  try {
    return await withLock(lockOf(token), () => {
      waiting.abort();
      return work();
    });
  } finally {
    waiting.abort();
    setEngineBusy(false);
  }
}

/** What the wallet does by itself. It is left out when the user has started something meanwhile. */
export function runMaintenancePass(token: string, pass: () => Promise<void>): Promise<void> {
  return withLock(lockOf(token), async () => {
    if (engineBusy()) return;
    isTidying = true;
    try {
      await pass();
    } finally {
      isTidying = false;
    }
  });
}
