import CircleAlert from 'lucide-react/icons/circle-alert';
import Info from 'lucide-react/icons/info';
import type { LucideIcon } from 'lucide-react';
import ShieldAlert from 'lucide-react/icons/shield-alert';
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';
import './Notice.css';

interface NoticeProps extends ComponentProps<'div'> {
  tone?: 'warn' | 'bad' | undefined;
  icon?: LucideIcon;
}

const ICONS = { info: Info, warn: ShieldAlert, bad: CircleAlert };

export function Notice({ tone, icon = ICONS[tone ?? 'info'], className, children, ...rest }: NoticeProps) {
  return (
    <div {...rest} className={classes('notice', tone && `notice-${tone}`, className)}>
      <Icon of={icon} />
      <div>{children}</div>
    </div>
  );
}
