import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Icon } from './Icon';
import './Nav.css';

/** A bar below on a phone, a rail at the start side where there is room. */
export function Nav({ label, homeLabel, foot, children }: {
  label: string;
  homeLabel: string;
  foot?: ReactNode;
  children: ReactNode;
}) {
  return (
    <nav className="nav" aria-label={label}>
      <a className="wordmark" href="#/" aria-label={homeLabel}>
        <b>V</b>ESH
      </a>
      {children}
      {foot && <p className="nav-foot">{foot}</p>}
    </nav>
  );
}

export function NavItem({ icon, current, children, ...rest }: ComponentProps<'a'> & { icon: LucideIcon; current: boolean }) {
  return (
    <a {...rest} className="nav-item" aria-current={current ? 'page' : undefined}>
      <Icon of={icon} />
      <span>{children}</span>
    </a>
  );
}
