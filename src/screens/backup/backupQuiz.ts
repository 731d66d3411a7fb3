// Three words are asked for, so that a phrase that nobody wrote down does not pass for saved.

export interface Question {
  /** Place in the phrase, from 0. */
  place: number;
  /** The right word and up to two others of the phrase. */
  choices: string[];
}

/** `random`: from 0 to 1, without 1. */
export function makeQuiz(words: readonly string[], random = Math.random): Question[] {
  const places = shuffled(Array.from(words.keys()), random).slice(0, 3).sort((one, other) => one - other);
  return places.map((place) => {
    const right = words[place]!;
    // A phrase may hold a word twice: offered beside itself, it would be right by luck.
    const others = new Set(shuffled(words, random).filter((word) => !isSame(word, right)));
    return { place, choices: shuffled([right, ...[...others].slice(0, 2)], random) };
  });
}

export function passes(words: readonly string[], quiz: readonly Question[], answers: readonly (string | undefined)[]): boolean {
  return quiz.every(({ place }, asked) => isSame(answers[asked] ?? '', words[place]!));
}

const isSame = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

function shuffled<Item>(items: readonly Item[], random: () => number): Item[] {
  const all = [...items];
  for (let left = all.length - 1; left > 0; left -= 1) {
    const other = Math.floor(random() * (left + 1));
    [all[left], all[other]] = [all[other]!, all[left]!];
  }
  return all;
}
