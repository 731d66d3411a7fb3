import { Brand, Gate } from '../ui/Gate';
import { useOpeningText } from '../ui/Opening';
import { Scale } from '../ui/Scale';

/** While a screen is being loaded. */
export function BootLoader() {
  const text = useOpeningText();
  return (
    <Gate middle>
      <div className="stack" role="status" aria-label={text}>
        <Brand>
          <p>{text}</p>
        </Brand>
        <Scale />
      </div>
    </Gate>
  );
}
