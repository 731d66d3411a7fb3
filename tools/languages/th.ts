import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '',
  // Polite particles, "ท่าน", other spellings of the same loanwords, a blank before "ๆ", a comma between
  // Thai words, a full stop at the end of a sentence.
  never: /ครับ|ค่ะ|(?<!เ)ท่าน|ซิงก์|เอ็นจิน|แชต| ๆ|(?<=[ก-๎]),|(?<!\.|ชม)\.$/u,
  accepted: {
    // Shows the format of a line, whose commas the app reads.
    language: ['batchSend.intro'],
    // "Less than 1 minute", with the digit.
    numbers: ['status.lessThanMinute'],
    // Names the app, not the coin.
    'product word': ['mainNav.homeAria'],
    // Names, abbreviations, paths, technical terms, and the line that a node prints.
    untranslated: [
      'app.connectPillZk',
      'dashboardView.tailNote',
      'sendScene.provingCaption',
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.paymentGatewayDescription',
    ],
  },
};
