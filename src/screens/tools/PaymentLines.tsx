import { useT } from '../../i18n/translate';
import '../../i18n/en/tools';
import { RichText } from '../../i18n/RichText';
import { Field } from '../../ui/Field';
import './PaymentLines.css';

interface PaymentLinesProps {
  text: string;
  onChange: (text: string) => void;
  disabled: boolean;
  /** What is wrong, and in which line. */
  problem: { line: number; message: string } | undefined;
}

/** One recipient, one line, with its number beside it where a whole line has room. */
export function PaymentLines({ text, onChange, disabled, problem }: PaymentLinesProps) {
  const t = useT();
  const count = Math.max(9, text.split('\n').length);
  return (
    <Field
      label={t('batchSend.title')}
      hint={
        <p className="hint">
          <span>
            <RichText of="batchSend.intro" />
          </span>
        </p>
      }
      error={problem?.message}
    >
      {(control) => (
        <div className="lines">
          <ol aria-hidden>
            {Array.from({ length: count }, (_, place) => (
              <li key={place} className={problem?.line === place + 1 ? 'wrong' : undefined}>
                {place + 1}
              </li>
            ))}
          </ol>
          <textarea
            {...control}
            className="input input-code"
            rows={9}
            placeholder={t('batchSend.placeholder')}
            autoCapitalize="none"
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
            data-diag-private
            disabled={disabled}
            value={text}
            onChange={(event) => onChange(event.target.value)}
          />
        </div>
      )}
    </Field>
  );
}
