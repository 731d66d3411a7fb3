// What a device sees that has no wallet yet, drawn when the app is built: see `tools/drawFirstPage.mjs`.
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { askAhead } from '../wallet/statusLoop';
import { AppTree } from './AppTree';

export async function drawFirstPage(root: HTMLElement): Promise<string> {
  await askAhead();
  flushSync(() => createRoot(root).render(<AppTree locked={false} askNode={false} whatsNew={false} pendingWatch={undefined} />));
  return root.innerHTML;
}
