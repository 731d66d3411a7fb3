import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  never: word('sila|tolong'),
};
