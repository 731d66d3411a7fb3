import '../i18n/en/app-wallet';
import { useT } from '../i18n/translate';
import { clock } from '../platform/clock';
import { Hint, TextField } from '../ui/Field';

export interface ScanStart {
  /** Year-month-day. */
  date: string;
  /** Digits; wins over the date. */
  height: string;
}

/** When the wallet was made, so that not the whole chain must be read. */
export function StartOfScan({ start, onChange }: { start: ScanStart; onChange: (start: ScanStart) => void }) {
  const t = useT();
  return (
    <>
      <TextField
        label={t('onboard.createdWhen')}
        type="date"
        max={new Date(clock.now()).toISOString().slice(0, 10)}
        value={start.date}
        onChange={(date) => onChange({ date, height: '' })}
        hint={<Hint>{t('onboard.scanHint')}</Hint>}
      />
      <details>
        <summary>{t('onboard.advancedHeight')}</summary>
        <TextField
          label={t('onboard.advancedHeight')}
          placeholder={t('onboard.heightPlaceholder')}
          inputMode="numeric"
          value={start.height}
          onChange={(height) => onChange({ ...start, height: height.replace(/\D/g, '') })}
        />
      </details>
    </>
  );
}
