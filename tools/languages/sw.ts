import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // Second words for the wallet, a block and the wallet service; "noti", a banknote, for the message in a payment;
  // and "please", which an app does without.
  never: word('mkoba|mikoba|kitalu|vitalu|kizuizi|vizuizi|daemon|noti|clipboard|tafadhali'),
  accepted: {
    // Names, and what is typed as it stands.
    untranslated: [
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.whitepaperName',
    ],
  },
};
