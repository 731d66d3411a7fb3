import type { ReactNode } from 'react';
import { classes } from './classes';
import { Lamp } from './Lamp';
import { Run } from './Run';
import './Status.css';

export type StatusTone = 'ready' | 'busy' | 'stale' | 'bad';

const MARKS: Record<StatusTone, ReactNode> = {
  ready: <Lamp />,
  busy: <Run />,
  stale: <Lamp tone="off" />,
  bad: <Lamp tone="bad" />,
};

/** Lamp or run, then words. */
export function Status({ tone, children }: { tone?: StatusTone; children: ReactNode }) {
  return (
    <p className={classes('status', tone === 'stale' && 'status-stale')}>
      {tone && MARKS[tone]}
      {/* One element, so that long words break beside the mark and not below it. */}
      <span>{children}</span>
    </p>
  );
}
