import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';
import './IconButton.css';

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: LucideIcon;
  /** Its name for those who don't see the icon. */
  label: string;
  /** The icon points along the text. */
  turns?: boolean;
}

export function IconButton({ icon, label, turns = false, className, ...rest }: IconButtonProps) {
  return (
    <button type="button" title={label} {...rest} className={classes('icon-btn', className)} aria-label={label}>
      <Icon of={icon} turns={turns} />
    </button>
  );
}
