import { useEffect } from 'react';

/** Whoever opens the page again, or sees it among the open apps, has not asked for the secret. "" hides it. */
export function useHideWithPage(secret: string, setSecret: (secret: string) => void): void {
  useEffect(() => {
    if (!secret) return undefined;
    const hide = () => {
      if (document.hidden) setSecret('');
    };
    hide();
    document.addEventListener('visibilitychange', hide);
    return () => document.removeEventListener('visibilitychange', hide);
  }, [secret, setSecret]);
}
