import { useState } from 'react';
import { friendlyError } from '../i18n/serverErrors';

/** Work that the user waits for and that may fail: what its button and the error line need to know. */
export function useTask(textOf: (failure: unknown) => string = friendlyError) {
  const [state, setState] = useState({ busy: false, error: '' });

  async function run(work: () => Promise<unknown>): Promise<void> {
    setState({ busy: true, error: '' });
    try {
      await work();
      setState({ busy: false, error: '' });
    } catch (failure) {
      setState({ busy: false, error: textOf(failure) });
    }
  }

  /** Says what is wrong before any work is done. */
  const refuse = (error: string) => setState({ busy: false, error });
  return { ...state, run, refuse };
}
