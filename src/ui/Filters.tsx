import Search from 'lucide-react/icons/search';
import type { ReactNode } from 'react';
import './Filters.css';
import { Icon } from './Icon';

export function Filters({ children }: { children: ReactNode }) {
  return <div className="filters">{children}</div>;
}

interface SearchFieldProps {
  label: string;
  /** The label, when left out. */
  placeholder?: string;
  /** Whoever opened this wants to search. */
  takesFocus?: boolean;
  value: string;
  onChange: (value: string) => void;
}

/** Waits as an icon where room is short. */
export function SearchField({ label, placeholder = label, takesFocus, value, onChange }: SearchFieldProps) {
  return (
    <label className="search">
      <Icon of={Search} />
      <input
        aria-label={label}
        placeholder={placeholder}
        autoComplete="off"
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- only where it is asked for
        autoFocus={takesFocus}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  );
}
