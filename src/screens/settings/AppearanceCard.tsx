import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { AccentSwatches } from '../../ui/AccentSwatches';

export function AppearanceCard() {
  const t = useT();
  return (
    <div className="stack">
      <p className="note">{t('appearanceCard.intro')}</p>
      <AccentSwatches />
    </div>
  );
}
