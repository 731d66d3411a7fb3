import type { CSSProperties } from 'react';
import './Dial.css';

/** What a page measures: a label over one large figure. Without one, a dash keeps its place. */
export function Figure({ label, children }: { label: string; children: string | undefined }) {
  return (
    <div className="dial">
      <p className="label">{label}</p>
      <p className="figure" style={{ '--len': Math.max(children?.length ?? 0, 9) } as CSSProperties}>
        {children === undefined ? <span className="mask">—</span> : <span>{children}</span>}
      </p>
    </div>
  );
}
