// A list that follows its newest line while the reader is there, and otherwise stays where it is.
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
  /** Distance from the bottom, while lines are being added on top. */
  const kept = useRef<number>(undefined);

  const isAtBottom = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => scrollHeight - scrollTop - clientHeight < BOTTOM_PX;
  const follow = () => setSticks(isAtBottom(list.current!));

  useLayoutEffect(() => {
    const element = list.current!;
    if (kept.current !== undefined) element.scrollTop = element.scrollHeight - kept.current;
    else if (sticks) element.scrollTop = element.scrollHeight;
    kept.current = undefined;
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
    keepPlace: () => {
      kept.current = list.current!.scrollHeight - list.current!.scrollTop;
    },
    isKeepingPlace: () => kept.current !== undefined,
    toBottom: () => {
      list.current!.scrollTop = list.current!.scrollHeight;
      setSticks(true);
    },
    bringToTop: (line: Element) => {
      const element = list.current!;
      element.scrollTop += line.getBoundingClientRect().top - element.getBoundingClientRect().top - RULE_GAP_PX;
      follow();
    },
    flash: (selector: string) => {
      const line = list.current?.querySelector<HTMLElement>(selector);
      line?.scrollIntoView({ block: 'center' });
      line?.animate({ backgroundColor: ['rgb(255 255 255 / 0.12)', 'transparent'] }, 1_100);
    },
  };
}
