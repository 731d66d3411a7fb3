import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import './Badge.css';
import { Icon } from './Icon';
import { Run } from './Run';

/** States a fact. */
export function Badge({ icon, running, children }: { icon?: LucideIcon; running?: boolean; children: ReactNode }) {
  return (
    <span className="badge">
      {icon && <Icon of={icon} />}
      {running && <Run />}
      {children}
    </span>
  );
}
