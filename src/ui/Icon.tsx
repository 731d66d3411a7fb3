import type { LucideIcon } from 'lucide-react';
import './Icon.css';

/** `turns`: points along the text, so it turns round with it. */
export function Icon({ of: Drawing, turns }: { of: LucideIcon; turns?: boolean }) {
  return <Drawing className={turns ? 'icon icon-turns' : 'icon'} aria-hidden />;
}
