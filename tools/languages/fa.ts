import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  digits: /[۰-۹]/g,
  invisible: '\u200C',
  // Marks and letters of other scripts; a joiner where nothing joins, a blank in place of one; the familiar "you".
  never: /[?;يك]|\p{Script=Arabic},|[اآدذرزژو]\u200C|(?<!\p{L})(?:تو|ن?می)(?![\p{L}\u200C])/u,
  accepted: {
    untranslated: [
      // Names and abbreviations.
      'servicesDirectory.whitepaperAction',
      'servicesDirectory.whitepaperName',
    ],
  },
};
