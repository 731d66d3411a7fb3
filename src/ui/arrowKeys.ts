import type { KeyboardEvent } from 'react';

const STEPS: Partial<Record<string, (place: number, count: number, along: number) => number>> = {
  ArrowRight: (place, _, along) => place + along,
  ArrowLeft: (place, _, along) => place - along,
  ArrowDown: (place) => place + 1,
  ArrowUp: (place) => place - 1,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** In a row of tabs or radio buttons the arrow keys choose; the tab key leaves them. */
export function chooseWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const from = event.currentTarget;
  const role = from.getAttribute('role');
  const step = STEPS[event.key];
  if (event.altKey || event.ctrlKey || event.metaKey) return; // the browser's own, such as "back"
  // From a tab, up and down still scroll the page, unless the tabs stand in a column.
  const isRow = role === 'tab' && getComputedStyle(from.parentElement!).flexDirection !== 'column';
  if (!step || (isRow && /Up|Down/.test(event.key))) return;
  event.preventDefault();
  const options = [...from.parentElement!.querySelectorAll<HTMLElement>(`[role="${role}"]:not(:disabled)`)];
  // In a right-to-left language the next one stands on the left.
  const along = getComputedStyle(from).direction === 'rtl' ? -1 : 1;
  const next = options.at(step(options.indexOf(from), options.length, along) % options.length);
  next?.focus();
  next?.click();
}
