import { expect, test } from 'vitest';
import { makeQuiz, passes } from './backupQuiz';

const WORDS = 'harvest copper violin orbit velvet anchor meadow window ladder pencil timber canvas'.split(' ');
const TWICE = 'orbit orbit Orbit copper orbit violin orbit orbit copper orbit orbit orbit'.split(' ');
const ONE_WORD = Array<string>(12).fill('orbit');

test.for([
  { phrase: 'of different words', words: WORDS, fewest: 3 },
  { phrase: 'with words that come again', words: TWICE, fewest: 3 },
  { phrase: 'of one word', words: ONE_WORD, fewest: 1 },
])('a phrase $phrase: three places in their order, the right word among others', ({ words, fewest }) => {
  for (let round = 0; round < 200; round += 1) {
    const quiz = makeQuiz(words);
    const places = quiz.map(({ place }) => place);
    expect(places).toEqual([...new Set(places)].sort((one, other) => one - other));
    expect(places).toHaveLength(3);
    for (const { place, choices } of quiz) {
      expect(choices).toHaveLength(fewest);
      // Exactly one choice is right, whatever its letters look like.
      expect(choices.filter((word) => word.toLowerCase() === words[place]!.toLowerCase())).toEqual([words[place]]);
      expect(words).toEqual(expect.arrayContaining(choices));
      expect(new Set(choices).size).toBe(choices.length);
    }
  }
});

test('every place may be asked for, and the right word may stand anywhere', () => {
  const quizzes = Array.from({ length: 300 }, () => makeQuiz(WORDS)).flat();
  expect(new Set(quizzes.map(({ place }) => place)).size).toBe(WORDS.length);
  expect(new Set(quizzes.map(({ place, choices }) => choices.indexOf(WORDS[place]!)))).toEqual(new Set([0, 1, 2]));
});

test.for([
  { answers: ['copper', 'velvet', 'canvas'], pass: true },
  { answers: ['Copper', ' VELVET ', 'canvas'], pass: true },
  { answers: ['velvet', 'copper', 'canvas'], pass: false }, // words of the phrase, at the wrong places
  { answers: ['copper', 'velvet', undefined], pass: false },
  { answers: [], pass: false },
])('$answers: $pass', ({ answers, pass }) => {
  const quiz = [1, 4, 11].map((place) => ({ place, choices: [] }));
  expect(passes(WORDS, quiz, answers)).toBe(pass);
});
