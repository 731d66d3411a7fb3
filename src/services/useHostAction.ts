import { useState } from 'react';
import { friendlyError } from '../i18n/serverErrors';

/** What the host is asked to do: one thing at a time. `refresh` then shows what came of it. */
export function useHostAction<Action extends string>(refresh: () => Promise<void>) {
  const [busy, setBusy] = useState<Action>();
  /** It stays until the next action. */
  const [error, setError] = useState('');

  /** True when it succeeded. */
  async function run(action: Action, work: () => Promise<unknown>): Promise<boolean> {
    setBusy(action);
    setError('');
    try {
      await work();
      await refresh();
      return true;
    } catch (refusal) {
      setError(friendlyError(refusal));
      return false;
    } finally {
      setBusy(undefined);
    }
  }
  return { busy, error, run, setError };
}
