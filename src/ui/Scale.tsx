import type { CSSProperties } from 'react';
import { classes } from './classes';
import './Scale.css';

interface ScaleProps {
  /** The share it reads, from 0 to 1. Without one, a light passes over the ticks. */
  at?: number | undefined;
  /** Names a progress; without it the scale repeats what the words beside it say. */
  label?: string;
  /** In three parts, for the steps of a payment. */
  steps?: boolean;
  /** Nothing to read yet. */
  dark?: boolean;
}

export function Scale({ at, label, steps, dark }: ScaleProps) {
  const unknown = at === undefined && !dark;
  const progress = { role: 'progressbar', 'aria-label': label, 'aria-valuenow': at && Math.round(at * 100) } as const;
  return (
    <div
      className={classes('scale', steps && 'scale-steps', dark && 'scale-dark', unknown && 'scale-run')}
      style={{ '--at': at ?? 0 } as CSSProperties}
      {...(label ? progress : { 'aria-hidden': true })}
    />
  );
}
