import type { ReactNode } from 'react';
import './Gate.css';
import mark from './mark.svg?inline';

/** The lock and first-run screens, outside the shell. */
export function Gate({ children }: { children: ReactNode }) {
  return <main className="gate">{children}</main>;
}

export function Brand({ size = 88, children }: { size?: number; children?: ReactNode }) {
  return (
    <div className="brand">
      <img src={mark} width={size} height={size} alt="" />
      {children}
    </div>
  );
}
