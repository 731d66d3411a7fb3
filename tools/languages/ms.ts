import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // Words of politeness, the familiar address, chat spelling, and second words for "fi", "perkhidmatan dompet",
  // "kata laluan" and "setempat".
  never: word('sila|tolong|awak|kamu|engkau|yg|utk|dgn|yuran|daemon|frasa laluan|tempatan'),
  accepted: {
    // Words that Malay shares with English, and names.
    untranslated: [
      'chat.anon',
      'contactsCard.edit',
      'onboard.import',
      'servicesDirectory.aiUncensoredName',
      'transactionView.status',
      'txDetail.status',
      'version.desktop',
    ],
  },
};
