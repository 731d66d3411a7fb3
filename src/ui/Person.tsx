import type { ReactNode } from 'react';
import './Person.css';

export function Avatar({ children }: { children: ReactNode }) {
  return (
    <i className="avatar" aria-hidden>
      {children}
    </i>
  );
}

export function Person({ initials, children }: { initials: string; children: ReactNode }) {
  return (
    <p className="person">
      <Avatar>{initials}</Avatar>
      {children}
    </p>
  );
}
