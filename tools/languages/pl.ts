import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // The polite address, "you" without its capital, the spaced short dash, and second words for "usługa" and "kopanie".
  never:
    /(?<!\p{L})(?:Pan|Pani|Państwo)(?!\p{L})|(?<![\p{L}:])(?:twój|twoj\p{L}+|tw(?:ego|emu|ymi?)|ciebie|cię|tobie|tobą)(?!\p{L})| – |[Dd](?:ae|e)mon|[Ww]ydobyw/u,
  accepted: {
    // "co 2 sek." for "every two seconds".
    numbers: ['dashboardView.updatesEvery', 'mining.updatesEvery'],
    // An abbreviation.
    symbols: ['send.max'],
    // Words that Polish has taken over, and names.
    untranslated: [
      'app.connectPillZk',
      'chat.state.offline',
      'dashboardView.offline',
      'mining.start',
      'mining.stop',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.whitepaperName',
      'transactionView.blueScore',
      'transactionView.status',
      'txDetail.status',
      'version.desktop',
    ],
  },
};
