/**
 * Ref for the heading of a screen that has taken the place of another one. The button that was pressed is gone: keyboard and
 * screen reader go on from here, and the page is seen from its top.
 */
export function takeFocus(heading: HTMLElement | null): void {
  if (!heading || document.activeElement !== document.body) return;
  heading.tabIndex = -1;
  heading.focus({ preventScroll: true });
  scrollTo(0, 0);
}
