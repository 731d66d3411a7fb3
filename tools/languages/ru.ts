import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  manyIsOther: true,
  // The familiar address, a capital "Вы", other quotation marks, "е" for "ё", and second words for one thing.
  never:
    /(?<!\p{L})(?:[Тт](?:ы|ебя|ебе|обой|во[йяёие]\p{L}{0,2})|еще|кошелек|платеж|счет)(?!\p{L})|(?<=[\p{L},] )(?:Вы|Вас|Вам|Вами|Ваш\p{L}*)(?!\p{L})|[“”„]|[Дд]емон|[Жж]урнал|[Кк]онсолидац|(?<!\p{L})[Уу]з(?:ел|л)/u,
  accepted: {
    // Abbreviations, "Макс." and "нов."
    symbols: ['chat.new', 'send.max'],
    // Names, formats, and what other programs print.
    untranslated: [
      'bootGuard.couldNotStart',
      'firstRunConnect.placeholderWeb',
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.whitepaperAction',
      'servicesDirectory.whitepaperName',
      'transactionView.blueScore',
      'version.desktop',
    ],
  },
};
