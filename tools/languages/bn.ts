import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '।',
  digits: /[০-৯]/g,
  invisible: '\u200D',
  // The familiar address, and a second word for "পাসওয়ার্ড".
  never: word('তুমি|তোমার|তোমাকে|তুই|তোর|পাসফ্রেজ'),
  accepted: {
    untranslated: [
      // What is typed, or read in a log, as it stands.
      'batchSend.placeholder',
      // Names and formats.
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
    ],
  },
};
