import { useState } from 'react';
import '../i18n/en/app-settings';
import { useT } from '../i18n/translate';
import { type AccentName, ACCENTS, currentAccent, setAccent } from '../ui/appearance';
import { Swatches } from '../ui/Swatches';

export function AppearanceCard() {
  const t = useT();
  return (
    <div className="stack">
      <p className="note">{t('appearanceCard.intro')}</p>
      <AccentSwatches />
    </div>
  );
}

const COLOURS = Object.entries(ACCENTS).map(([name, { label, base }]) => ({ name: name as AccentName, label, base }));

export function AccentSwatches({ disabled = false }: { disabled?: boolean }) {
  const t = useT();
  const [accent, choose] = useState(currentAccent);
  const change = (name: AccentName) => {
    setAccent(name);
    choose(name);
  };
  return (
    <Swatches label={t('appearanceCard.title')} colours={COLOURS} value={accent} onChange={change} disabled={disabled} />
  );
}
