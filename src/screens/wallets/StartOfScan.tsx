import '../../i18n/en/app-wallet';
import { useT } from '../../i18n/translate';
import { Hint, TextField } from '../../ui/Field';
import { today } from '../../wallet/birthdays';
import type { ScanStart } from './scanStart';

interface StartProps {
  start: ScanStart;
  onChange: (start: ScanStart) => void;
}

/** When the wallet was made, so that not the whole chain must be read. */
export function StartOfScan(props: StartProps) {
  const t = useT();
  return (
    <>
      <StartDate {...props} label={t('onboard.createdWhen')} hint={t('onboard.scanHint')} />
      <details>
        <summary>{t('onboard.advancedHeight')}</summary>
        <StartHeight {...props} label={t('onboard.advancedHeight')} placeholder={t('onboard.heightPlaceholder')} />
      </details>
    </>
  );
}

export function StartDate({ start, onChange, label, hint }: StartProps & { label: string; hint?: string }) {
  return (
    <TextField
      label={label}
      type="date"
      max={today()}
      value={start.date}
      onChange={(date) => onChange({ date, height: '' })}
      hint={hint && <Hint>{hint}</Hint>}
    />
  );
}

interface StartHeightProps extends StartProps {
  label: string;
  placeholder: string;
  hint?: string;
}

export function StartHeight({ start, onChange, label, placeholder, hint }: StartHeightProps) {
  return (
    <TextField
      label={label}
      placeholder={placeholder}
      inputMode="numeric"
      value={start.height}
      onChange={(height) => onChange({ ...start, height: height.replace(/\D/g, '') })}
      hint={hint && <Hint>{hint}</Hint>}
    />
  );
}
