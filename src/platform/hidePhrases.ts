// Finds recovery phrases in text, however their words are set apart: line by line, numbered, as JSON, as markup.

const FEWEST_WORDS = 12;

/** Frequent in sentences and in no phrase: they tell the two apart. */
const NOT_IN_PHRASES = new Set(
  `a an and are as at be but could for from has if in is it its
  node not of on or so the to wallet was with your`.split(/\s+/),
);

const PART = new RegExp(
  [
    // What may stand between words: markup, "3rd", "w3", a name in JSON or in a form
    /(<[^<>]{0,80}>|&\w{2,6};|%[0-9a-f]{2}|\b[a-z]{0,8}\d{1,2}(?:st|nd|rd|th)?\b|"\w{1,20}"\s{0,3}:|\b[a-z]{1,2}[:=])/,
    // What no phrase contains: our own marks, measurements, tokens
    /\[\w+\]|\b\w{1,20}=\d|[a-z]*\d[a-z0-9]*/,
    // A word, and a sign after it that ends the run
    /(\p{L}+)(:|\s["'“„«])?/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'giu',
);

interface Word {
  /** Empty for something that no phrase contains. */
  text: string;
  start: number;
  end: number;
  /** In `error: legal winner` or `read "legal winner` the first word does not belong to the others. */
  endsRun: boolean;
}

export function hidePhrases(text: string): string {
  const words = findWords(text);
  let clean = '';
  let seen = 0;
  words.forEach(({ start }, first) => {
    const last = endOfPhrase(words, first);
    if (!last) return;
    if (start >= seen) clean += `${text.slice(seen, start)}[phrase]`;
    seen = last.end;
  });
  return clean + text.slice(seen);
}

function findWords(text: string): Word[] {
  const words: Word[] = [];
  for (const { 1: between, 2: word = '', 3: sign, index } of text.matchAll(PART)) {
    if (!between) words.push({ text: word, start: index, end: index + word.length, endsRun: sign !== undefined });
  }
  return words;
}

/** The word with which 12 are complete. One on the way may be misspelt, or two of them written as one. */
function endOfPhrase(words: readonly Word[], first: number): Word | undefined {
  let count = 0;
  let misspelt = false;
  for (const word of words.slice(first, first + FEWEST_WORDS)) {
    if (!word.text || NOT_IN_PHRASES.has(word.text.toLowerCase())) return undefined;
    const fits = /^[a-z]{3,8}$/i.test(word.text);
    const joined = word.text.length > 8;
    if (!fits && (misspelt || (count === 0 && !joined))) return undefined;
    misspelt ||= !fits;
    count += joined ? 2 : 1;
    if (count >= FEWEST_WORDS && (fits || joined)) return word;
    if (word.endsRun) return undefined;
  }
  return undefined;
}
