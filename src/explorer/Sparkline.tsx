import type { CSSProperties } from 'react';
import '../i18n/en/pages';
import { useT } from '../i18n/translate';
import { Lamp } from '../ui/Lamp';
import './Sparkline.css';

const WIDTH = 300;
const HEIGHT = 64;
const [LOW, MIDDLE, HIGH] = [58, 34, 10];

/** What was measured, the oldest first. */
export function Sparkline({ values, stale }: { values: readonly number[]; stale: boolean }) {
  const t = useT();
  const heights = sparklineHeights(values);
  const points = heights.map((y, place) => `${((place / (heights.length - 1)) * WIDTH).toFixed(1)},${y.toFixed(1)}`);
  const at = (heights.at(-1) ?? LOW) / HEIGHT;
  return (
    <div className="trace" style={{ '--at': at } as CSSProperties}>
      <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" role="img" aria-label={t('sparkline.aria')}>
        <path d={[HIGH, MIDDLE, LOW].map((y) => `M0 ${y}H${WIDTH}`).join('')} />
        {points.length > 0 && <polyline points={points.join(' ')} />}
      </svg>
      {points.length > 0 && <Lamp tone={stale ? 'off' : undefined} />}
    </div>
  );
}

/** From the lowest value to the highest; none for fewer than two. */
export function sparklineHeights(values: readonly number[]): number[] {
  const finite = values.filter(Number.isFinite);
  if (finite.length < 2) return [];
  const least = Math.min(...finite);
  const range = Math.max(...finite) - least || 1;
  return finite.map((value) => LOW - ((value - least) / range) * (LOW - HIGH));
}
