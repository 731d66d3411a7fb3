/** What stands between two texts that follow each other: full-width signs bring their own room. */
export const gap = (before: string, after = '') => (/[。！？）]$/.test(before) || after.startsWith('（') ? '' : ' ');
