import type { ReactNode } from 'react';
import { classes } from './classes';
import './Pairs.css';

export function Pairs({ children }: { children: ReactNode }) {
  return <dl className="pairs">{children}</dl>;
}

/** `look`: "block" for a long value below its label, "lead" for the one that matters most. */
export function Pair({ label, look, children }: { label: ReactNode; look?: 'block' | 'lead'; children: ReactNode }) {
  return (
    <div className={look && classes('pair-block', look === 'lead' && 'pair-lead')}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
