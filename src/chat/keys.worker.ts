// The key module, away from the page.
import type { KeyAnswer, KeyCall } from './keyMessages';
import { keyModule } from './keyModule';

const answer = (message: KeyAnswer) => postMessage(message);

addEventListener('message', async ({ data }: MessageEvent<KeyCall>) => {
  const { id, name, args } = data;
  try {
    const work = keyModule[name] as (...given: typeof args) => unknown;
    answer({ id, result: await work(...args) });
  } catch (error) {
    answer({ id, error: String(error) });
  }
});
answer({});
