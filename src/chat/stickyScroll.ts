// A list that follows its newest line while the reader is there, and otherwise keeps in view what is being read,
// whatever is added above or below.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';

const BOTTOM_PX = 80;
const RULE_GAP_PX = 12;

/** `posted`: another number brings the reader to the newest line. */
export function useStickyScroll(posted: number) {
  const list = useRef<HTMLDivElement>(null);
  const [sticks, setSticks] = useState(true);
  const [lastPosted, setLastPosted] = useState(posted);
  if (posted !== lastPosted) {
    setLastPosted(posted);
    setSticks(true);
  }
  /** The line at the top edge. Browsers have this built in, but not all, and not at the very top. */
  const read = useRef<{ line: HTMLElement; top: number }>(undefined);

  function follow(): void {
    const element = list.current!;
    const { scrollHeight, scrollTop, clientHeight } = element;
    setSticks(scrollHeight - scrollTop - clientHeight < BOTTOM_PX);
    const line = lineAt(element, scrollTop);
    if (line) read.current = { line, top: line.offsetTop };
  }

  useLayoutEffect(() => {
    const element = list.current!;
    const { line, top = 0 } = read.current ?? {};
    if (sticks) element.scrollTop = element.scrollHeight;
    else if (line?.isConnected && line.offsetTop !== top) {
      element.scrollTop += line.offsetTop - top;
      read.current = { line, top: line.offsetTop };
    }
  });
  // The field grows, or a keyboard opens.
  useEffect(() => {
    const element = list.current!;
    const observer = new ResizeObserver(() => {
      if (sticks) element.scrollTop = element.scrollHeight;
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [sticks]);

  return {
    list,
    sticks,
    follow,
    toBottom: () => setSticks(true),
    bringToTop: (line: Element) => {
      const element = list.current!;
      element.scrollTop += line.getBoundingClientRect().top - element.getBoundingClientRect().top - RULE_GAP_PX;
      follow();
    },
    flash: (selector: string) => {
      const line = list.current?.querySelector<HTMLElement>(selector);
      line?.scrollIntoView({ block: 'center' });
      line?.querySelector<HTMLElement>('.when')?.focus({ preventScroll: true });
      line?.animate({ backgroundColor: ['rgb(255 255 255 / 0.12)', 'transparent'] }, 1_100);
    },
  };
}

/** Halving finds it without a look at what is drawn, which would hold up each frame of scrolling. */
function lineAt(list: HTMLElement, top: number): HTMLElement | undefined {
  const lines = list.querySelectorAll('article');
  let [from, to] = [0, lines.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    const { offsetTop, offsetHeight } = lines[middle]!;
    if (offsetTop + offsetHeight <= top) from = middle + 1;
    else to = middle;
  }
  return lines[from];
}
