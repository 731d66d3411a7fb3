import type { ReactNode } from 'react';

/** Read out when something comes into it. Screen readers do that only where it stood before, so it stays while it is empty. */
export function Announced({ children }: { children?: ReactNode }) {
  return (
    <div className="announced" role="status" aria-atomic={false}>
      {children}
    </div>
  );
}
