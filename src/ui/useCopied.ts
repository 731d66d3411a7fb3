import { useEffect, useState } from 'react';
import { clock } from '../platform/clock';
import { copyText } from '../platform/clipboard';

/** `copied`: the text that was copied just now. One that this device refused to copy never is. */
export function useCopied(shownMs = 2_000) {
  const [copied, setCopied] = useState<string>();
  useEffect(() => {
    if (copied === undefined) return undefined;
    const gone = new AbortController();
    void clock.sleep(shownMs, gone.signal).then(() => gone.signal.aborted || setCopied(undefined));
    return () => gone.abort();
  }, [copied, shownMs]);

  const copy = async (text: string) => {
    if (text && (await copyText(text))) setCopied(text);
  };
  return { copied, copy };
}
