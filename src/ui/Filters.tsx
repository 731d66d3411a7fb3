import Search from 'lucide-react/icons/search';
import type { ReactNode } from 'react';
import './Filters.css';
import { Icon } from './Icon';

export function Filters({ children }: { children: ReactNode }) {
  return <div className="filters">{children}</div>;
}

/** Waits as an icon where room is short. */
export function SearchField(props: { label: string; value: string; onChange: (value: string) => void }) {
  const { label, value, onChange } = props;
  return (
    <label className="search">
      <Icon of={Search} />
      <input aria-label={label} placeholder={label} value={value} onChange={(event) => onChange(event.target.value)} />
    </label>
  );
}
