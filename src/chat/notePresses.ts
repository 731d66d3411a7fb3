// Presses on the notes of a room: a tap or a hold opens the menu, a swipe along the text starts a reply. One set of
// handlers for the whole list.
import { type MouseEvent, type PointerEvent, useEffect, useMemo, useRef } from 'react';

const DRAG_SLOP_PX = 12;
const LONG_PRESS_MS = 420;
const SWIPE_REPLY_PX = 52;
const FURTHEST_PX = 64;

interface NotePresses {
  onMenu: (id: string, bubble: HTMLElement) => void;
  onReply: (id: string) => void;
  /** A tap on the note: `target` is what was tapped in it. */
  onTap: (id: string, bubble: HTMLElement, target: Element) => void;
}

interface PressTrack {
  id: string;
  x: number;
  y: number;
  bubble: HTMLElement;
  /** What the press was has been decided: its end is no tap. */
  handled: boolean;
  timer: ReturnType<typeof setTimeout>;
}

export function useNotePresses(actions: NotePresses) {
  const latest = useRef(actions);
  useEffect(() => {
    latest.current = actions;
  });
  const track = useRef<PressTrack>(undefined);
  useEffect(() => () => clearTimeout(track.current?.timer), []);

  return useMemo(() => {
    const putBack = ({ bubble, timer }: PressTrack) => {
      clearTimeout(timer);
      bubble.style.translate = '';
      bubble.parentElement!.classList.remove('say-swiping');
    };
    const distance = ({ clientX, clientY }: PointerEvent, { x, y, bubble }: PressTrack) => {
      const along = getComputedStyle(bubble.parentElement!).direction === 'rtl' ? -1 : 1;
      return { along, dx: (clientX - x) * along, dy: Math.abs(clientY - y) };
    };
    const isDrag = (dx: number, dy: number) => Math.abs(dx) > DRAG_SLOP_PX || dy > DRAG_SLOP_PX;

    return {
      onPointerDown(event: PointerEvent) {
        const found = noteAt(event.target);
        if (!found || event.button !== 0) return;
        if (track.current) putBack(track.current);
        const timer = setTimeout(() => {
          press.handled = true;
          putBack(press);
          latest.current.onMenu(press.id, press.bubble);
        }, LONG_PRESS_MS);
        const press: PressTrack = { ...found, x: event.clientX, y: event.clientY, handled: false, timer };
        track.current = press;
      },
      onPointerMove(event: PointerEvent) {
        const press = track.current;
        if (!press || press.handled) return;
        const { along, dx, dy } = distance(event, press);
        if (isDrag(dx, dy)) clearTimeout(press.timer);
        if (event.pointerType === 'mouse' || dx <= DRAG_SLOP_PX || dy >= 44) return;
        press.bubble.style.translate = `${Math.min(dx * 0.55, FURTHEST_PX) * along}px`;
        press.bubble.parentElement!.classList.toggle('say-swiping', dx > SWIPE_REPLY_PX);
      },
      onPointerCancel() {
        if (track.current) putBack(track.current);
        track.current = undefined;
      },
      onPointerUp(event: PointerEvent) {
        const press = track.current;
        if (!press) return;
        putBack(press);
        if (press.handled) return;
        const { dx, dy } = distance(event, press);
        press.handled = isDrag(dx, dy);
        if (event.pointerType !== 'mouse' && dx > SWIPE_REPLY_PX && dy < 60) latest.current.onReply(press.id);
      },
      onClick(event: MouseEvent) {
        const wasHandled = track.current?.handled;
        track.current = undefined;
        const found = noteAt(event.target);
        if (found && !wasHandled) latest.current.onTap(found.id, found.bubble, event.target as Element);
      },
      onContextMenu(event: MouseEvent) {
        const found = noteAt(event.target);
        if (!found) return;
        event.preventDefault();
        const wasHandled = track.current?.handled;
        if (track.current) putBack(track.current);
        track.current = undefined;
        if (!wasHandled) latest.current.onMenu(found.id, found.bubble);
      },
    };
  }, []);
}

export function noteAt(target: EventTarget): { id: string; bubble: HTMLElement } | undefined {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-mid]') : null;
  const bubble = row?.querySelector<HTMLElement>('.text');
  return row && bubble ? { id: row.dataset.mid!, bubble } : undefined;
}
