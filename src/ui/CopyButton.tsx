import { LinkButton } from './LinkButton';
import { useCopied } from './useCopied';

/** Says "copied" only when it was. */
export function CopyButton({ text, labels }: { text: string; labels: [copy: string, copied: string] }) {
  const { copied, copy } = useCopied();
  return (
    <LinkButton aria-live="polite" onClick={() => void copy(text)}>
      {labels[copied === text ? 1 : 0]}
    </LinkButton>
  );
}
