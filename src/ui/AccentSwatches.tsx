import { useReducer } from 'react';
import '../i18n/en/app-settings';
import { useT } from '../i18n/translate';
import { type AccentName, ACCENTS, currentAccent, setAccent } from './appearance';
import { Swatches } from './Swatches';

const COLOURS = Object.entries(ACCENTS).map(([name, { label, base }]) => ({ name: name as AccentName, label, base }));

export function AccentSwatches({ onChange }: { onChange?: () => void }) {
  const t = useT();
  const [, redraw] = useReducer((times: number) => times + 1, 0);
  const change = (name: AccentName) => {
    setAccent(name);
    redraw();
    onChange?.();
  };
  return <Swatches label={t('appearanceCard.title')} colours={COLOURS} value={currentAccent()} onChange={change} />;
}
