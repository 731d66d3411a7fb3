import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { Brand, Gate } from '../ui/Gate';
import { Scale } from '../ui/Scale';

/** While a screen is being loaded. */
export function BootLoader({ label }: { label?: string }) {
  const text = useT()('bootLoader.opening');
  return (
    <Gate middle>
      <div className="stack" role="status" aria-label={label ?? text}>
        <Brand>
          <p>{label ?? text}</p>
        </Brand>
        <Scale />
      </div>
    </Gate>
  );
}
