import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { RunOnPhoneOption } from './RunOnPhoneOption';

test('"Start on this phone" leads to a wrong address that was hidden again', async () => {
  const onStart = vi.fn<() => void>();
  await renderPage(<RunOnPhoneOption startsAtOnce busy={false} starting={false} tag={undefined} onStart={onStart} />);
  const [row, start] = document.querySelectorAll('button');
  const address = () => document.querySelector<HTMLInputElement>('input[inputmode=url]');
  await happen(() => row!.click());
  await happen(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(address(), 'no address');
    address()!.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await happen(() => row!.click());
  expect(address()).toBeNull();
  await happen(() => start!.click());
  expect([address()?.value, onStart.mock.calls.length]).toEqual(['no address', 0]);
});
