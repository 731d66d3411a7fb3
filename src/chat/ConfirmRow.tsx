import type { LucideIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import { clock } from '../platform/clock';
import { Icon } from '../ui/Icon';

const ARMED_MS = 4_000;

interface ConfirmRowProps {
  className: string;
  icon: LucideIcon;
  label: string;
  /** What it says between the first and the second tap. */
  confirm: string;
  onConfirm: () => void;
}

/** Does nothing until it is tapped twice. */
export function ConfirmRow({ className, icon, label, confirm, onConfirm }: ConfirmRowProps) {
  const [armed, setArmed] = useState(false);
  useEffect(() => {
    if (!armed) return undefined;
    const away = new AbortController();
    void clock.sleep(ARMED_MS, away.signal).then(() => away.signal.aborted || setArmed(false));
    return () => away.abort();
  }, [armed]);
  /** The second press of a double click confirms nothing: nobody has read what it would do. */
  function press(isDouble: boolean): void {
    if (!armed) setArmed(true);
    else if (!isDouble) onConfirm();
  }
  return (
    <button type="button" className={className} onClick={({ detail }) => press(detail > 1)}>
      <Icon of={icon} />
      <span>{armed ? confirm : label}</span>
    </button>
  );
}
