import { useEffect, useState } from 'react';
import { clock } from '../platform/clock';
import { copyText } from '../ui/clipboard';
import { LinkButton } from '../ui/LinkButton';

const SHOWN_MS = 2_000;

/** Says "copied" only when it was. */
export function CopyButton({ text, labels }: { text: string; labels: [copy: string, copied: string] }) {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied) return undefined;
    const gone = new AbortController();
    void clock.sleep(SHOWN_MS, gone.signal).then(() => gone.signal.aborted || setCopied(false));
    return () => gone.abort();
  }, [copied]);
  return (
    <LinkButton aria-live="polite" onClick={() => void copyText(text).then(setCopied)}>
      {labels[copied ? 1 : 0]}
    </LinkButton>
  );
}
