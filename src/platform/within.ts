import { clock } from './clock';

/** The work's answer, or a failure with this message when it takes longer. */
export function within<Answer>(limitMs: number, message: string, work: Promise<Answer>): Promise<Answer> {
  const ended = new AbortController();
  const tooLate = clock.sleep(limitMs, ended.signal).then(() => {
    throw new Error(message);
  });
  return Promise.race([work, tooLate]).finally(() => ended.abort());
}
