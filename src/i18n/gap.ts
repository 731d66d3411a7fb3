/** What stands between two texts that follow each other: full-width signs bring their own room. */
export const gap = (before: string, after = '') => (/[。！？）]$/.test(before) || after.startsWith('（') ? '' : ' ');

/** `text` with a full stop, as `like` ends with one: some messages come without. */
export function asSentence(text: string, like: string): string {
  const stop = /[.。।۔]$/.exec(like)?.[0] ?? '';
  return /[.。।۔!?！？؟…]$/.test(text) ? text : text + stop;
}
