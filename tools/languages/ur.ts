import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  stop: '۔',
  ownLetters: true,
  // Marks and letters of Arabic, the familiar "you", other spellings of "wallet" and "passphrase".
  never: /[?;يكه]|\p{Script=Arabic}[,.]|(?<!\p{L})(?:تم|تمہ(?:ار[اےی]|یں)|تیر[اےی]|والیٹ|پاس ?فریز)(?!\p{L})/u,
  accepted: {
    // The commas that the list is read with.
    language: ['batchSend.intro'],
    untranslated: [
      // What is typed, or read in a log, as it stands.
      'mining.yourAddress',
      // Names and abbreviations.
      'selfHost.walletUrls_other',
    ],
  },
};
