import type { ReactNode } from 'react';
import { Badge } from '../../ui/Badge';
import { RowButton } from '../../ui/Rows';

interface ConnectionOptionProps {
  title: string;
  text: string;
  /** What pressing it does, or what holds already. */
  tag: ReactNode;
  active?: boolean | undefined;
  disabled?: boolean;
  /** It opens a panel below. */
  open?: boolean;
  onClick: () => void;
}

/** One way to connect, in a list of several. */
export function ConnectionOption({ title, text, tag, active, disabled, open, onClick }: ConnectionOptionProps) {
  return (
    <RowButton
      title={title}
      aria-pressed={active}
      aria-expanded={open}
      disabled={disabled}
      leads={open === undefined}
      onClick={onClick}
      detail={<span style={{ whiteSpace: 'normal' }}>{text}</span>}
    >
      {' '}
      {tag && <Badge>{tag}</Badge>}
    </RowButton>
  );
}
