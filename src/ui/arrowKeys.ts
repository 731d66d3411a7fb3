import type { KeyboardEvent } from 'react';

const STEPS: Partial<Record<string, (place: number, count: number, along: number) => number>> = {
  ArrowRight: (place, count, along) => (place + along + count) % count,
  ArrowLeft: (place, count, along) => (place - along + count) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** In a list of tabs the arrow keys choose; the tab key leaves it. Put it on the element around them. */
export function chooseWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]:not(:disabled)')];
  const place = tabs.indexOf(event.target as HTMLElement);
  const step = STEPS[event.key];
  if (!step || place < 0) return;
  event.preventDefault();
  // In a right-to-left language the next one stands on the left.
  const next = tabs[step(place, tabs.length, getComputedStyle(event.currentTarget).direction === 'rtl' ? -1 : 1)];
  next?.focus();
  next?.click();
}
