import X from 'lucide-react/icons/x';
import { type ReactNode, useId } from 'react';
import { IconButton } from './IconButton';
import { Modal } from './Modal';
import './Sheet.css';

interface SheetProps {
  /** Its name in the log. */
  scope?: string;
  title: ReactNode;
  /** A line below the title. */
  subtitle?: ReactNode;
  closeLabel: string;
  onClose: () => void;
  /** What Escape and the phone's back key do instead of closing it. */
  onBack?: () => void;
  /** Something runs that must not be left. */
  locked?: boolean;
  /** What pressing will do, then the buttons. */
  foot?: ReactNode;
  children: ReactNode;
}

/** Rises from below on a phone, stands at the end side where there is room. */
export function Sheet({ scope, title, subtitle, closeLabel, onClose, onBack, locked = false, foot, children }: SheetProps) {
  const titleId = useId();
  return (
    <Modal className="sheet" scope={scope} labelledBy={titleId} onClose={locked ? () => {} : onClose} onBack={locked ? undefined : onBack}>
      <header className="sheet-head">
        <div>
          <h2 className="title" id={titleId}>
            {title}
          </h2>
          {subtitle && <p className="label">{subtitle}</p>}
        </div>
        <IconButton icon={X} label={closeLabel} disabled={locked} onClick={onClose} />
      </header>
      <div className="sheet-body stack" ref={(body) => letScroll(body)}>
        {children}
      </div>
      {foot && <footer className="sheet-foot">{foot}</footer>}
    </Modal>
  );
}

/** Where there is nothing to tab to, the keyboard could not scroll. Looked at anew each time the sheet is drawn. */
function letScroll(body: HTMLElement | null): void {
  if (!body) return;
  if (body.querySelector('a, button, input, textarea, select, summary')) body.removeAttribute('tabindex');
  else body.tabIndex = 0;
}
