import Flag from 'lucide-react/icons/flag';
import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { ConfirmRow } from './ConfirmRow';

test('a double click reports nobody', async () => {
  const onConfirm = vi.fn<() => void>();
  const { host } = await renderPage(<ConfirmRow className="" icon={Flag} label="Report" confirm="Tap again" onConfirm={onConfirm} />);
  const press = (detail: number) =>
    happen(() => host.querySelector('button')!.dispatchEvent(new MouseEvent('click', { detail, bubbles: true })));
  await press(1);
  await press(2);
  expect([onConfirm.mock.calls.length, host.textContent]).toEqual([0, 'Tap again']);
  await press(1);
  expect(onConfirm).toHaveBeenCalledOnce();
});
