import type { ComponentProps, ReactNode } from 'react';
import { normalizeAmountInput, sompiText, typedSompi } from '../ledger/amounts';
import './AmountField.css';
import { Field } from './Field';

interface AmountFieldProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value'> {
  label: ReactNode;
  helpers?: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  /** As typed: what the text means stands below it. */
  value: string;
  onChange: (value: string) => void;
  unit?: string;
}

export function AmountField({ label, helpers, hint, error, onChange, unit = 'VESH', ...rest }: AmountFieldProps) {
  return (
    <Field label={label} helpers={helpers} hint={hint} error={error}>
      {(control) => (
        <div className="amount" data-invalid={error ? true : undefined}>
          <input
            placeholder="0.00"
            inputMode="decimal"
            autoComplete="off"
            {...rest}
            {...control}
            onChange={(event) => onChange(event.target.value)}
          />
          <span className="unit">{unit}</span>
        </div>
      )}
    </Field>
  );
}

/** "1,234.56" and "1.234,56" are the same amount, "1,234" and "1.234" may be two: whoever typed it sees which was read. */
export function understoodAmount(typed: string): string | undefined {
  const sompi = typedSompi(typed);
  const isClear = normalizeAmountInput(typed) === typed.trim() && !/^[1-9]\d{0,2}\.\d{3}$/.test(typed.trim());
  return sompi > 0n && !isClear ? `= ${sompiText(sompi)} VESH` : undefined;
}
