import type { CSSProperties } from 'react';
import './Swatches.css';

interface SwatchesProps<Name extends string> {
  label: string;
  colours: readonly { name: Name; label: string; base: string }[];
  value: Name;
  onChange: (name: Name) => void;
}

export function Swatches<Name extends string>({ label, colours, value, onChange }: SwatchesProps<Name>) {
  return (
    <div className="swatches" role="group" aria-label={label}>
      {colours.map((colour) => (
        <button
          key={colour.name}
          type="button"
          className="swatch"
          style={{ '--swatch': colour.base } as CSSProperties}
          aria-label={colour.label}
          title={colour.label}
          aria-pressed={colour.name === value}
          onClick={() => onChange(colour.name)}
        />
      ))}
    </div>
  );
}
