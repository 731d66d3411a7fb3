import type { ReactNode } from 'react';
import './Reading.css';

/** A scale, and below it what it says. `below`: stands right under the ticks, along their whole length. */
export function Reading({ scale, below, children }: { scale: ReactNode; below?: ReactNode; children?: ReactNode }) {
  return (
    <div className="reading">
      {scale}
      {below}
      {children && <div className="reading-text">{children}</div>}
    </div>
  );
}
