import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '。',
  // The polite address, half-width marks and blanks inside Chinese, and second words for what has one already.
  never:
    /您|！|\p{Script=Han}[.,:;?]|[，。、：；？（）] | [，。、：；？（）]|\p{Script=Han}(?=[a-z])|[a-z](?<!PIN)\p{Script=Han}|恢复短语|密码短语|守护进程|守护程序/iu,
  accepted: {
    // The full-width bracket brings its own space.
    edges: ['nodeRunner.currentlyFromDaa'],
    // Shows the commas that the list is read by.
    language: ['batchSend.intro'],
    // Names, abbreviations, and what the app, the node or the reader compares letter by letter.
    untranslated: [
      'bootGuard.couldNotStart',
      'servicesDirectory.paymentGatewayDescription',
    ],
  },
};
