import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { AccentSwatches } from '../../ui/AccentSwatches';

/** `onChange`: the accent is another now. */
export function AppearanceCard({ onChange }: { onChange: () => void }) {
  const t = useT();
  return (
    <div className="stack">
      <p className="note">{t('appearanceCard.intro')}</p>
      <AccentSwatches onChange={onChange} />
    </div>
  );
}
