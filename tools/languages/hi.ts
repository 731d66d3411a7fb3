import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '।',
  // Another address than "आप करें", a second word for "पासवर्ड", "की की" (key and genitive), and marks set wrongly.
  never:
    /(?<![\p{L}\p{M}])(?:तुम|तुम्हें|तुम्हार[ाीे]|तू|तेर[ाीे]|कृपया|की की)(?![\p{L}\p{M}])|ीजि[एय]|पासफ़्रेज़|\s।|।।|[^\s]—|—[^\s]/u,
  accepted: {
    untranslated: [
      // The name of the app, and of others.
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
    ],
  },
};
