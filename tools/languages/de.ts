import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  invisible: '\u202F',
  never: /(?<=[\p{L},] )(?:Sie|Ihnen|Ihre?[mnrs]?)(?!\p{L})/u,
};
