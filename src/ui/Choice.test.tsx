import { useState } from 'react';
import { expect, test } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { Choice } from './Choice';

const WORDS = ['velvet', 'orbit', 'canvas'].map((value) => ({ value, label: value }));

function Word({ tabs = false }) {
  const [word, setWord] = useState<string>();
  return <Choice label="Word #4" options={WORDS} value={word} onChange={setWord} tabs={tabs} />;
}

const reachedByTab = () => Array.from(document.querySelectorAll('[tabindex="0"]'), (option) => option.textContent);

test.for([
  { keys: ['ArrowRight'], chosen: 'orbit' },
  { keys: ['ArrowDown', 'ArrowDown', 'ArrowDown'], chosen: 'velvet' },
  { keys: ['ArrowLeft'], chosen: 'canvas' },
  { keys: ['End', 'ArrowUp'], chosen: 'orbit' },
])('$keys choose $chosen, and the tab key then comes back to it', async ({ keys, chosen }) => {
  await renderPage(<Word />);
  expect([reachedByTab(), document.querySelector('[aria-checked="true"]')]).toEqual([['velvet'], null]);
  document.querySelector<HTMLElement>('[tabindex="0"]')!.focus();
  for (const key of keys) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    await happen(() => document.activeElement!.dispatchEvent(event));
  }
  expect(document.querySelector('[aria-checked="true"]')?.textContent).toBe(chosen);
  expect(document.activeElement?.textContent).toBe(chosen);
  expect(reachedByTab()).toEqual([chosen]);
});

test('up and down scroll the page while a tab has the focus', async () => {
  await renderPage(<Word tabs />);
  const down = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true, cancelable: true });
  await happen(() => document.querySelector('[role="tab"]')!.dispatchEvent(down));
  expect([down.defaultPrevented, document.querySelector('[aria-selected="true"]')]).toEqual([false, null]);
});
