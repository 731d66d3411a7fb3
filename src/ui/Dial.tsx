import Eye from 'lucide-react/icons/eye';
import EyeOff from 'lucide-react/icons/eye-off';
import type { CSSProperties, ReactNode } from 'react';
import './Dial.css';
import { IconButton } from './IconButton';

interface DialProps {
  label: string;
  /** Plain decimal text, such as 1284.5073; undefined while hidden. */
  amount: string | undefined;
  unit?: string;
  toggleLabel: string;
  onToggle: () => void;
  /** The line below: value in dollars, notes. */
  children?: ReactNode;
}

/** The balance. */
export function Dial({ label, amount, unit = 'VESH', toggleLabel, onToggle, children }: DialProps) {
  const hidden = amount === undefined;
  return (
    <div className="dial">
      <div className="dial-head">
        <h2 className="label">{label}</h2>
        <IconButton icon={hidden ? EyeOff : Eye} label={toggleLabel} onClick={onToggle} />
      </div>
      <p className="figure" style={{ '--len': amount?.length ?? 9 } as CSSProperties}>
        {hidden ? <span className="mask">••••••</span> : <Figure amount={amount} />}
        <span className="unit">{unit}</span>
      </p>
      {children && <div className="dial-foot">{children}</div>}
    </div>
  );
}

/** Thousands are set apart by a margin, so that the text stays a number. */
function Figure({ amount }: { amount: string }) {
  const [whole = '', part] = amount.split('.');
  const [first, ...groups] = whole.split(/(?=(?:\d{3})+$)/);
  return (
    <span>
      {first}
      {groups.map((group, place) => (
        <span key={`${place} ${group}`} className="group">
          {group}
        </span>
      ))}
      {part && <span className="part">.{part}</span>}
    </span>
  );
}
