import type { ReactNode } from 'react';
import './Section.css';

/** A group of rows; its label moves to the side where there is room. */
export function Section({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className="section">
      <h2 className="label">{label}</h2>
      {children}
    </section>
  );
}
