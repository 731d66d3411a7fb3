import { chooseWithArrows } from './arrowKeys';
import './Choice.css';

interface ChoiceProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  /** Each option shows another view below. */
  tabs?: boolean;
  disabled?: boolean;
}

/** One of a few, side by side. */
export function Choice<Value extends string>({ label, options, value, onChange, tabs, disabled }: ChoiceProps<Value>) {
  const state = (chosen: boolean) =>
    tabs ? ({ role: 'tab', 'aria-selected': chosen } as const) : ({ role: 'radio', 'aria-checked': chosen } as const);
  // The tab key comes to the chosen one, or to the first while nothing is chosen.
  const reached = value ?? options[0]?.value;
  return (
    <div className="choice" role={tabs ? 'tablist' : 'radiogroup'} aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          {...state(option.value === value)}
          tabIndex={option.value === reached ? 0 : -1}
          disabled={disabled}
          onKeyDown={chooseWithArrows}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
