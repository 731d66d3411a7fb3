import type { ReactNode } from 'react';
import { classes } from './classes';
import './Gate.css';
import mark from './mark.svg?inline';

/** The lock and first-run screens, outside the shell. `middle`: stands where the splash stood. */
export function Gate({ middle, children }: { middle?: boolean; children: ReactNode }) {
  return <main className={classes('gate', middle && 'gate-middle')}>{children}</main>;
}

export function Brand({ size = 88, children }: { size?: number; children?: ReactNode }) {
  return (
    <div className="brand">
      <img src={mark} width={size} height={size} alt="" />
      {children}
    </div>
  );
}
