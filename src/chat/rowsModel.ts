import type { ChatEvent } from './events';
import { isSameDay } from './noteText';

/** One note, and what stands above it. */
export interface ChatListRow {
  note: ChatEvent;
  /** Another day than that of the note before. */
  newDay: boolean;
  /** Name and ring stand once for what one person says in a row. */
  firstOfTurn: boolean;
  firstUnread: boolean;
}

/** Notes of one author that are closer together belong to one turn. */
export const TURN_GAP_S = 300;

/** `unreadSince`: seconds; newer notes of others are unread. */
export function listRows(notes: readonly ChatEvent[], me: string, unreadSince: number): readonly ChatListRow[] {
  return notes.map((note, place) => {
    const before = notes[place - 1];
    const newDay = !before || !isSameDay(before.created_at, note.created_at);
    const isSameTurn = before?.pubkey === note.pubkey && note.created_at - before.created_at < TURN_GAP_S;
    const isUnread = note.pubkey !== me && note.created_at > unreadSince;
    return {
      note,
      newDay,
      firstOfTurn: newDay || !isSameTurn,
      firstUnread: isUnread && !(before && before.created_at > unreadSince),
    };
  });
}
