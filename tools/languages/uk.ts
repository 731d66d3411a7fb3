import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  manyIsOther: true,
  invisible: '\u202F',
  // Russian letters, the familiar address, a capital "Ви", other quotation marks, and second words for one thing.
  never:
    /[ыэъёЫЭЪЁ]|(?<!\p{L})[Тт](?:и|ебе|обі|обою|в(?:ій|оя|оє|ої|ого|оєму|оїм|оїх|ою))(?!\p{L})|(?<=[\p{L},] )(?:Ви|Вас|Вам|Вами|Ваш\p{L}*)(?!\p{L})|[“”„’]|[Дд]емон|[Кк]онсолід|[Зз]астосун|[Оо]держувач|[Дд]вигун|(?<!\p{L})[Лл]оги|[Оо]б(?:ер|ра)(?:іть|ти|но)(?!\p{L})/u,
  accepted: {
    edges: ['confirmWatch.title'],
    // A memo in a list keeps its curly quotation marks.
    language: ['history.memoQuoted', 'txDetail.memoQuoted'],
    // Names, formats, and what other programs print.
    untranslated: [
      'bootGuard.couldNotStart',
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.whitepaperAction',
      'servicesDirectory.whitepaperName',
      'transactionView.blueScore',
      'version.desktop',
    ],
  },
};
