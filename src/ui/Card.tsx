import type { ReactNode } from 'react';
import './Card.css';

export function Card({ title, children }: { title?: ReactNode; children: ReactNode }) {
  return (
    <section className="card">
      {title && <h3 className="title">{title}</h3>}
      {children}
    </section>
  );
}
