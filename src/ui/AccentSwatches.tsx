import '../i18n/en/app-settings';
import { useT } from '../i18n/translate';
import { useStored } from '../platform/useStored';
import { type AccentName, ACCENTS, currentAccent, setAccent } from './appearance';
import { Swatches } from './Swatches';

const COLOURS = Object.entries(ACCENTS).map(([name, { label, base }]) => ({ name: name as AccentName, label, base }));

export function AccentSwatches() {
  const t = useT();
  return <Swatches label={t('appearanceCard.title')} colours={COLOURS} value={useStored(currentAccent)} onChange={setAccent} />;
}
