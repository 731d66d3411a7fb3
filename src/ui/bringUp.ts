/**
 * For the `ref` of what answers a press. It may stand below the edge of the screen: whoever has pressed the button above
 * would think that nothing has happened.
 */
export function bringUp(answer: HTMLElement | null): void {
  answer?.scrollIntoView?.({ block: 'nearest' });
}
