import ChevronDown from 'lucide-react/icons/chevron-down';
import ChevronRight from 'lucide-react/icons/chevron-right';
import { type ComponentProps, createContext, type ReactNode, useId, useState } from 'react';
import { wantsStillness } from './appearance';
import { Icon } from './Icon';
import './Rows.css';

export function Rows({ children }: { children: ReactNode }) {
  return <div className="rows">{children}</div>;
}

interface SettingsRowProps {
  title: string;
  /** Shown while the row is closed. */
  summary?: ReactNode;
  defaultOpen?: boolean;
  children: ReactNode;
}

/** Closes the row around it. */
export const CloseRow = createContext(() => {});

/** Opens in place. What is in it exists only while it is open: closing forgets what was typed. */
export function SettingsRow({ title, summary, defaultOpen = false, children }: SettingsRowProps) {
  const [open, setOpen] = useState(defaultOpen);
  const id = useId();
  return (
    <div>
      <button
        type="button"
        className="row"
        aria-expanded={open}
        aria-controls={open ? id : undefined}
        onClick={() => setOpen(!open)}
      >
        <span title={title}>{title}</span>
        {summary && (
          <span className="value" title={typeof summary === 'string' ? summary : undefined}>
            {summary}
          </span>
        )}
        <Icon of={ChevronDown} />
      </button>
      {open && (
        <div className="row-body" id={id} ref={defaultOpen ? undefined : bringUp}>
          <CloseRow value={() => setOpen(false)}>{children}</CloseRow>
        </div>
      )}
    </div>
  );
}

/** The last row of a page or a sheet would open below its edge, and look as if pressing it did nothing. */
function bringUp(body: HTMLElement | null): void {
  body?.parentElement?.scrollIntoView?.({ block: 'nearest', behavior: wantsStillness() ? 'auto' : 'smooth' });
}

/** Leads to a tab of the wallet. */
export function SettingsLink({ title, to, className }: { title: string; to: string; className?: string }) {
  return <RowButton title={title} leads className={className} onClick={() => (location.hash = `#/?tab=${to}`)} />;
}

interface RowButtonProps extends ComponentProps<'button'> {
  title: string;
  detail?: ReactNode;
  /** The detail is an address. */
  code?: boolean;
  /** Stands before the title, such as an avatar. */
  before?: ReactNode;
  /** Goes somewhere else. One that opens in place has `aria-expanded`. */
  leads?: boolean;
}

export function RowButton({ title, detail, code, before, leads, className, children, ...rest }: RowButtonProps) {
  return (
    <button type="button" {...rest} className={className ? `row ${className}` : 'row'}>
      {before}
      <span title={title}>
        {title}
        {children}
        {detail && <small className={code ? 'code' : undefined}>{detail}</small>}
      </span>
      {leads && <Icon of={ChevronRight} turns />}
      {rest['aria-expanded'] !== undefined && <Icon of={ChevronDown} />}
    </button>
  );
}
