// What the user has written and the relay has not got yet. It lives as long as the page: a draft or a message that
// failed is still there when the chat is opened again. Of all this, only private messages are stored.
import type { DmRecord } from './chatStore';
import type { ChatEvent, EventRef } from './events';

/** What is posted, and where, is fixed when "Send" is pressed. */
export interface Post {
  room: string;
  text: string;
  answers: EventRef | undefined;
}

interface Attempt {
  /** The event that the relay is to take, as it was signed. */
  json: string;
  state: 'sending' | 'failed';
  /** The relay may have it: only the very same event can be sent again without appearing twice. */
  unclear: boolean;
}

export interface UnsentNote extends Attempt {
  post: Post;
  event: ChatEvent;
}

export interface UnsentDm extends Attempt {
  record: DmRecord;
}

/** By the id of the signed event. */
export const unsentNotes = new Map<string, UnsentNote>();
export const unsentDms = new Map<string, UnsentDm>();

const texts = new Map<string, string>();
const listeners = new Set<() => void>();

/** One for each room and each person, by room id or public key. */
export const drafts = {
  get: (place: string) => texts.get(place) ?? '',
  set: (place: string, text: string): void => {
    texts.set(place, text);
    for (const tell of listeners) tell();
  },
  /** What was typed since then stays. */
  clear: (place: string, sent: string): void => {
    if (drafts.get(place).trim() === sent) drafts.set(place, '');
  },
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
};
