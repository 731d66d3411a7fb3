import type { ReactNode } from 'react';
import './Pairs.css';

export function Pairs({ children }: { children: ReactNode }) {
  return <dl className="pairs">{children}</dl>;
}

/** `look`: "block" for a long value below its label, "lead" for the one that matters most. */
export function Pair({ label, look, children }: { label: ReactNode; look?: 'block' | 'lead'; children: ReactNode }) {
  return (
    <div className={look && `pair-${look}`}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
