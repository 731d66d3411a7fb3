import Check from 'lucide-react/icons/check';
import type { ReactNode } from 'react';
import { chooseWithArrows } from './arrowKeys';
import { classes } from './classes';
import { Icon } from './Icon';
import './Rows.css';

interface RadioRowsProps<Value extends string> {
  label: string;
  options: readonly { value: Value; text: ReactNode; diag?: string }[];
  value: Value;
  onChange: (value: Value) => void;
  disabled?: boolean;
}

/** One of a few that need a sentence each. */
export function RadioRows<Value extends string>({ label, options, value, onChange, disabled }: RadioRowsProps<Value>) {
  return (
    <div className="rows" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          tabIndex={option.value === value ? 0 : -1}
          className={classes('row', option.value !== value && 'quiet')}
          disabled={disabled}
          data-diag={option.diag}
          onClick={() => onChange(option.value)}
          onKeyDown={chooseWithArrows}
        >
          <span>{option.text}</span>
          {option.value === value && <Icon of={Check} />}
        </button>
      ))}
    </div>
  );
}
