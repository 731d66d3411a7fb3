import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {};
