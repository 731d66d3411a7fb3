import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  digits: /[۰-۹]/g,
  invisible: '\u200C',
  never: /[?;يك]/,
};
