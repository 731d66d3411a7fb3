import type { ReactNode } from 'react';
import { Button } from './Button';
import './Cover.css';

/** Hides something until asked. What is covered must be inert. */
export function Cover({ label, onReveal, children }: { label: string; onReveal: () => void; children: ReactNode }) {
  return (
    <div className="cover">
      {children}
      <Button onClick={onReveal}>{label}</Button>
    </div>
  );
}
