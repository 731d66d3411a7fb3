import type { ComponentProps, ReactNode } from 'react';
import './Switch.css';

interface SwitchProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: ReactNode;
  detail?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

export function Switch({ label, detail, checked, onChange, ...rest }: SwitchProps) {
  return (
    <label className="switch">
      <span>
        {label}
        {detail && <small>{detail}</small>}
      </span>
      <input
        {...rest}
        type="checkbox"
        role="switch"
        checked={checked}
        aria-checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
    </label>
  );
}
