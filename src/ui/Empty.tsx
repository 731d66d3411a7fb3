import type { ReactNode } from 'react';
import './Empty.css';
import { Scale } from './Scale';

/** Nothing here yet: says so, and what to do about it. */
export function Empty({ children }: { children: ReactNode }) {
  return (
    <div className="empty">
      <Scale dark />
      {children}
    </div>
  );
}
