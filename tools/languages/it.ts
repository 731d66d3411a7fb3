import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  manyIsOther: true,
  accepted: { symbols: ['diagnostics.slowestScreens'] },
};
