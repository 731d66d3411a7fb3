import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '।',
  never: word('तुम|तू|कृपया'),
};
