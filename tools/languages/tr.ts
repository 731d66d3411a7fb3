import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // The familiar address, second words for "eşitleme" and "gezgin", and "%" behind its number.
  never: /(?<!\p{L})(?:sen|seni|sana|senin|sende|senden)(?!\p{L})|senkron|kaşif|[\d}]%|’/iu,
  accepted: {
    // Words that Turkish has taken over, names, and a path to copy.
    untranslated: [
      'debugLogsCard.normal',
      'diagnostics.levelNormal',
    ],
  },
};
