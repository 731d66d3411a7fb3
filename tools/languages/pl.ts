import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  never: /(?<!\p{L})(?:Pan|Pani|Państwo)(?!\p{L})/u,
};
