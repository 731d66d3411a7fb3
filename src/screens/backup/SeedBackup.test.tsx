import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { SeedBackup } from './SeedBackup';

const FIRST = 'harvest copper violin orbit velvet anchor meadow window ladder pencil timber canvas';
const SECOND = FIRST.split(' ').reverse().join(' ');

const words = () => Array.from(document.querySelectorAll('li'), ({ textContent }) => textContent).join(' ');
const choices = () => Array.from(document.querySelectorAll('[role=radio]'), ({ textContent }) => textContent);
const press = (name: string) =>
  happen(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click());

test('the wallet opens after the right answers; the questions stay, but for another phrase', async () => {
  const onDone = vi.fn<() => Promise<void>>();
  const { rerender } = await renderPage(<SeedBackup seed={FIRST} address="vesh:q" onDone={onDone} />);
  await press('Tap to reveal');
  // Which phrase the wallet really has may turn out while somebody writes.
  await rerender(<SeedBackup seed={SECOND} address="vesh:q" onDone={onDone} />);
  expect(words()).toBe(SECOND);
  await press('Tap to reveal');
  await press("I've written it down");
  const asked = choices();
  await press('Show me the phrase again');
  await press("I've written it down");
  expect(choices()).toEqual(asked);

  const answer = async (isRight: boolean) => {
    for (const group of document.querySelectorAll('[role=radiogroup]')) {
      const right = SECOND.split(' ')[Number(/\d+/.exec(group.ariaLabel!)) - 1];
      await happen(() => [...group.querySelectorAll('button')].find((one) => (one.textContent === right) === isRight)!.click());
    }
    await press('Confirm & open wallet');
  };
  await answer(false);
  expect([document.body.textContent?.includes('That does not match.'), onDone.mock.calls.length]).toEqual([true, 0]);
  await answer(true);
  expect(onDone).toHaveBeenCalledOnce();
});
