import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  invisible: '\u200F',
  never: /[?;]/,
};
