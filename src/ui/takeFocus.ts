/**
 * Ref for the heading of a screen that has taken the place of another one. The button that was pressed is gone: keyboard and
 * screen reader go on from here, and the page is seen from its top.
 */
export function takeFocus(heading: HTMLElement | null): void {
  if (takeFocusHere(heading)) scrollTo(0, 0);
}

/** The same for what has come within a screen, which stays where it is. */
export function takeFocusHere(news: HTMLElement | null): boolean {
  if (!news || document.activeElement !== document.body) return false;
  news.tabIndex = -1;
  news.focus({ preventScroll: true });
  return true;
}
