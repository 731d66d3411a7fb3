import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  manyIsOther: true,
  never: word('tu|teus?|tuas?'),
};
