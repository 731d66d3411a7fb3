import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import './TxRow.css';

interface TxRowProps extends ComponentProps<'button'> {
  who: ReactNode;
  /** With its sign. */
  sum: ReactNode;
  out?: boolean;
  facts: ReactNode;
  fiat?: ReactNode;
  more?: ReactNode;
  /** Just sent: the eye should find it. */
  fresh?: boolean;
}

/** One payment. Rows stand in a `pane`, which turns them into columns where it is wide. */
export function TxRow({ who, sum, out, facts, fiat, more, fresh, ...rest }: TxRowProps) {
  return (
    <button type="button" {...rest} className={classes('txrow', fresh && 'txrow-fresh')}>
      <span className="who">{who}</span>
      <span className={classes('sum', out && 'out')}>{sum}</span>
      <span className="facts">{facts}</span>
      {fiat && <span className="fiat">{fiat}</span>}
      {more && <span className="more">{more}</span>}
    </button>
  );
}
