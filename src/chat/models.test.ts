import { expect, test } from 'vitest';
import { type ChatEvent, hueOf, noteTags, parseProfile, profileContent, saneEvent } from './events';
import { dayLabel, formatChatTime, isEmojiOnly, textDirection, textRuns } from './noteText';
import { languageRoomId, ROOMS } from './rooms';
import { listRows } from './rowsModel';

const event = { id: 'a', pubkey: 'b', kind: 1, content: '', created_at: 5, tags: [], sig: 'c' };

test.for([
  [{ ...event, more: 1 }, event],
  [{ ...event, sig: undefined, created_at: '5' }, { ...event, sig: '', created_at: 0 }],
  [{ ...event, tags: [[1, 'x'], ['t', 'room'], 'e'] }, { ...event, tags: [['t', 'room']] }],
  [{ ...event, kind: '1' }, undefined],
  [{ ...event, id: '' }, undefined],
  [null, undefined],
])('%o is read as %o', ([given, read]) => {
  expect(saneEvent(given)).toEqual(read);
});

test('a reply names what it answers, for every client', () => {
  expect(noteTags('vesh-global', { id: 'a', pubkey: 'b' })).toEqual([['t', 'vesh-global'], ['e', 'a', '', 'reply'], ['p', 'b']]);
});

test.for<[string, object]>([
  ['not json', {}],
  ['5', {}],
  [profileContent('Ann', '', 'hi'), { name: 'Ann', about: 'hi' }],
  [JSON.stringify({ name: `\u202E${'x'.repeat(31)}😀`, vesh: 'vesh:none', about: 5 }), { name: 'x'.repeat(31) }],
])('the profile %s says %o', ([content, profile]) => {
  expect(parseProfile(content)).toEqual(profile);
});

test.for([
  ['pt-BR', 'vesh-pt-br'],
  ['pt', 'vesh-pt-br'],
  ['zh-HK', 'vesh-zh-cn'],
  ['de-AT', 'vesh-de'],
  ['mirror', undefined],
])('who reads %s goes to %s', ([language, room]) => {
  expect(languageRoomId(language!)).toBe(room);
  expect(ROOMS).toHaveLength(26);
});

test('a key keeps its colour', () => {
  expect(['abc', '0'.repeat(64), 'f'.repeat(64), ''].map(hueOf)).toEqual([234, 24, 96, 0]);
});

test.for([
  ['👍🏽', true],
  ['❤️ 🔥', true],
  ['ok 👍', false],
  ['👍'.repeat(7), false],
  ['12', false],
  [' ', false],
] as const)('"%s" is drawn large: %s', ([text, large]) => {
  expect(isEmojiOnly(text)).toBe(large);
});

test.for([
  ['12 سلام hello', 'rtl'],
  ['😀 hello سلام', 'ltr'],
  ['123', 'ltr'],
] as const)('"%s" runs %s', ([text, direction]) => {
  expect(textDirection(text)).toBe(direction);
});

test('only web addresses are links, and nobody can fill the screen', () => {
  expect(textRuns('See https://vesh.example/a, or javascript:alert(1)')).toEqual([
    { text: 'See ', link: false },
    { text: 'https://vesh.example/a,', link: true },
    { text: ' or javascript:alert(1)', link: false },
  ]);
  const turned = { text: 'https://evil.example/moc.hsev//:sptth', link: true };
  expect(textRuns('\u202Ehttps://evil.example/\u2067moc.hsev//:sptth')).toEqual([turned]);
  expect(textRuns('👩‍🚀 می‌خواهم')).toEqual([{ text: '👩‍🚀 می‌خواهم', link: false }]);
  expect(textRuns('x'.repeat(5_000))).toEqual([{ text: `${'x'.repeat(4_000)}…`, link: false }]);
  expect(textRuns('\n'.repeat(3_000))[0]!.text.length).toBeLessThan(110);
});

test('days are those of the calendar, and no date breaks the list', () => {
  const now = new Date(2026, 2, 1, 0, 30);
  const at = (...date: [number, number, number, number]) => dayLabel(new Date(...date).getTime() / 1_000, 'today', 'yesterday', now);
  expect([at(2026, 2, 1, 0), at(2026, 1, 28, 1), at(2026, 1, 27, 23)]).toEqual(['today', 'yesterday', expect.stringMatching(/27/)]);
  expect(at(2024, 1, 27, 23)).toMatch(/2024/);
  expect([formatChatTime(1e15), dayLabel(1e15, '', '')]).toEqual(['', '']);
});

test('notes of one person in a row are one turn; the first unread one is marked once', () => {
  const note = (pubkey: string, created_at: number): ChatEvent => ({ ...event, pubkey, created_at: 1_767_225_600 + created_at });
  const notes = [note('ann', 0), note('ann', 299), note('ann', 599), note('me', 600), note('ben', 601), note('ben', 602)];
  const rows = listRows(notes, 'me', notes[3]!.created_at);
  expect(rows.map(({ firstOfTurn }) => firstOfTurn)).toEqual([true, false, true, true, true, false]);
  expect(rows.map(({ firstUnread }) => firstUnread)).toEqual([false, false, false, false, true, false]);
  // The first new one is one's own: there is nothing to catch up with.
  expect(listRows(notes, 'me', notes[2]!.created_at).some(({ firstUnread }) => firstUnread)).toBe(false);
});
