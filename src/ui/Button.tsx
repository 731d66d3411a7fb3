import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import './Button.css';
import { classes } from './classes';
import { Icon } from './Icon';
import { Run } from './Run';

interface ButtonProps extends ComponentProps<'button'> {
  /** "primary": the one of a view. "live": pressing it sends money. */
  kind?: 'primary' | 'live' | 'danger' | undefined;
  /** Works on it: cannot be pressed again, and the words say what is happening. */
  busy?: boolean | undefined;
  icon?: LucideIcon;
}

export function Button({ kind, busy = false, icon, disabled, className, children, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={classes('btn', kind && `btn-${kind}`, className)}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      {busy ? <Run /> : icon && <Icon of={icon} />}
      {children}
    </button>
  );
}
