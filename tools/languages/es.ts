import { type LanguageRules, word } from '../catalogRules.ts';

/** Other forms of address, and second words for "billetera", "computadora" and "monto". */
const OTHER_WORDS = word('usted|vos|vosotros|vuestr[oa]s?|carteras?|monederos?|wallets|ordenador|equipos?|importes?');

export const rules: LanguageRules = {
  manyIsOther: true,
  // Also a question without its opening mark.
  never: new RegExp(`${OTHER_WORDS.source}|^[^¿]*\\?`, 'iu'),
  accepted: {
    // Words that read the same in Spanish, and names.
    untranslated: [
      'app.chat',
      'blockView.no',
      'debugLogsCard.normal',
      'diagnostics.levelNormal',
      'selfHost.modeLocal',
      'send.total',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.tagApp',
      'servicesDirectory.whitepaperName',
      'transactionView.blueScore',
    ],
  },
};
