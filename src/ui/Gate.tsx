import type { ReactNode } from 'react';
import './Gate.css';

/** The lock and first-run screens, outside the shell. */
export function Gate({ children }: { children: ReactNode }) {
  return <main className="gate">{children}</main>;
}

export function Brand({ size = 88, children }: { size?: number; children?: ReactNode }) {
  return (
    <div className="brand">
      <img src="/mark.svg" width={size} height={size} alt="" />
      {children}
    </div>
  );
}
