import ChevronDown from 'lucide-react/icons/chevron-down';
import type { ComponentProps, ReactNode } from 'react';
import { Icon } from './Icon';
import './Select.css';

interface SelectProps extends Omit<ComponentProps<'select'>, 'onChange'> {
  label: string;
  /** Stands before the value, such as a flag. */
  before?: ReactNode;
  onChange: (value: string) => void;
}

/** A drop-down. Its children are the options. */
export function Select({ label, before, onChange, children, ...rest }: SelectProps) {
  return (
    <label className="select">
      {before}
      <select {...rest} aria-label={label} onChange={(event) => onChange(event.target.value)}>
        {children}
      </select>
      <Icon of={ChevronDown} />
    </label>
  );
}
