import { act, type ReactElement } from 'react';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';

/** Renders into the test's page. What the components start, effects included, has run when the promise resolves. */
export async function renderPage(element: ReactElement) {
  const host = document.createElement('div');
  document.body.append(host);
  const root = createRoot(host);
  onTestFinished(async () => {
    await act(async () => root.unmount());
    host.remove();
  });
  await act(async () => root.render(element));
  return { host, rerender: (next: ReactElement) => act(async () => root.render(next)) };
}

/** Lets `work` happen to a rendered page (a click, a key, time passing) and waits for what it causes. */
export async function happen(work: () => unknown): Promise<void> {
  await act(async () => {
    await work();
  });
}
