import type { ReactNode } from 'react';
import { classes } from './classes';
import './Reading.css';

interface ReadingProps {
  scale: ReactNode;
  /** Stands right under the ticks, along their whole length. */
  below?: ReactNode;
  /** Spans both columns of a wide page. */
  across?: boolean;
  children?: ReactNode;
}

/** A scale, and below it what it says. */
export function Reading({ scale, below, across, children }: ReadingProps) {
  return (
    <div className={classes('reading', across && 'across')}>
      {scale}
      {below}
      {children && <div className="reading-text">{children}</div>}
    </div>
  );
}
