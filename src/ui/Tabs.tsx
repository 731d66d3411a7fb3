import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { chooseWithArrows } from './arrowKeys';
import { classes } from './classes';
import { Icon } from './Icon';
import './Tabs.css';

export function Tabs({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="tabs" role="tablist" aria-label={label}>
      {children}
    </div>
  );
}

interface TabProps extends ComponentProps<'button'> {
  selected: boolean;
  /** In place of words; then it needs an `aria-label`. */
  icon?: LucideIcon;
  /** Stands apart, at the end. */
  end?: boolean;
}

export function Tab({ selected, icon, end, children, ...rest }: TabProps) {
  return (
    <button
      type="button"
      {...rest}
      role="tab"
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      onKeyDown={chooseWithArrows}
      className={classes('tab', end && 'tab-end')}
    >
      {icon && <Icon of={icon} />}
      {children}
    </button>
  );
}
