import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  never: /[?;]/,
  accepted: {
    // "Within about an hour" has a word of its own.
    numbers: [
      'history.held_few',
      'history.held_many',
      'history.held_one',
      'history.held_other',
      'history.held_two',
      'history.held_zero',
    ],
    // Names, abbreviations, paths and a line of the node's log.
    untranslated: [
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
    ],
  },
};
