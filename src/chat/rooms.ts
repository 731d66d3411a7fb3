// One room for everybody, and one for each language of the app.
import { LANGUAGES } from '../i18n/languages';
import { GLOBAL_ROOM, recentRooms } from './chatSettings';

export interface ChatRoom {
  /** Also the hashtag of its notes. */
  id: string;
  label: string;
  flag: string;
  group: 'main' | 'lang';
}

/** In the column of rooms. */
const MOST_ROOMS = 6;

export const LANGUAGE_ROOMS: readonly ChatRoom[] = LANGUAGES.map(({ code, name, flag }) => ({
  id: `vesh-${code.toLowerCase()}`,
  label: name,
  flag,
  group: 'lang',
}));

export const ROOMS: readonly ChatRoom[] = [{ id: GLOBAL_ROOM, label: 'Global', flag: '🌍', group: 'main' }, ...LANGUAGE_ROOMS];

/** Undefined for a language without a room. */
export function languageRoomId(language: string): string | undefined {
  const id = `vesh-${language.toLowerCase()}`;
  const base = id.split('-', 2).join('-');
  const room =
    LANGUAGE_ROOMS.find((one) => one.id === id) ?? LANGUAGE_ROOMS.find((one) => one.id === base || one.id.startsWith(`${base}-`));
  return room?.id;
}

/** The rooms that somebody follows who reads this language. */
export function defaultRooms(language: string, open = ''): readonly string[] {
  const rooms = [GLOBAL_ROOM, languageRoomId(language), ...recentRooms(), open];
  return [...new Set(rooms.filter((room): room is string => Boolean(room)))].slice(0, MOST_ROOMS);
}
