import { chooseWithArrows } from './arrowKeys';
import './Choice.css';

interface ChoiceProps<Value extends string> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  /** Each option shows another view below. */
  tabs?: boolean;
}

/** One of a few, side by side. */
export function Choice<Value extends string>({ label, options, value, onChange, tabs }: ChoiceProps<Value>) {
  const state = (chosen: boolean) =>
    tabs ? ({ role: 'tab', 'aria-selected': chosen, tabIndex: chosen ? 0 : -1 } as const) : { 'aria-pressed': chosen };
  return (
    <div
      className="choice"
      role={tabs ? 'tablist' : 'group'}
      aria-label={label}
      {...(tabs && { onKeyDown: chooseWithArrows })}
    >
      {options.map((option) => (
        <button key={option.value} type="button" {...state(option.value === value)} onClick={() => onChange(option.value)}>
          {option.label}
        </button>
      ))}
    </div>
  );
}
