import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '。',
  // The polite address, half-width marks after Chinese, blanks beside full-width marks, and words of the mainland.
  never:
    /您|！|[“”]|\p{Script=Han}(?:[,;?]|\.(?!\w))|[，。、：；？（）「」] | [，。、：；？（）「」]|用戶|密鑰|運行|創建|打開|導入|單詞|協議|紀錄|守護程式/u,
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
