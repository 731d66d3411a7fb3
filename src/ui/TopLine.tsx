import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';
import './TopLine.css';

/** Wallet at the start; notice, connection and language at the end. */
export function TopLine({ start, children, ...rest }: ComponentProps<'header'> & { start?: ReactNode }) {
  return (
    <header {...rest} className="topline">
      {start}
      <div className="topline-end">{children}</div>
    </header>
  );
}

/** Opens a list. Its first icon comes after the words. */
export function Pick({ icon, quiet, children, ...rest }: ComponentProps<'button'> & { icon?: LucideIcon; quiet?: boolean }) {
  return (
    <button type="button" {...rest} className={classes('pick', quiet && 'pick-quiet')}>
      <span>{children}</span>
      {icon && <Icon of={icon} />}
    </button>
  );
}
