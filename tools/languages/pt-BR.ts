import { type LanguageRules, word } from '../catalogRules.ts';

export const rules: LanguageRules = {
  manyIsOther: true,
  // Another form of address, words of Portugal, and second words for "app", "celular" and "senha".
  never: word(
    'tu|teus?|tuas?|ficheiros?|ecrãs?|telemóve(?:l|is)|utilizador(?:es)?|palavras?-passe|aplicativos?|telefones?|passphrase',
  ),
  accepted: {
    // "Configurações" is too wide for the navigation of a narrow phone, so there it reads "Config.".
    symbols: ['mainNav.settings'],
    labels: ['chat.consentOff'],
    // Words that Brazilian Portuguese has taken over or writes alike, and names.
    untranslated: [
      'app.chat',
      'appShell.confs_many',
      'appShell.confs_one',
      'appShell.confs_other',
      'blockView.blueScore',
      'blockView.timestamp',
      'chat.anon',
      'chat.state.offline',
      'confirmations.confs_many',
      'confirmations.confs_one',
      'confirmations.confs_other',
      'dashboardView.blueScore',
      'dashboardView.offline',
      'debugLogsCard.normal',
      'diagnostics.levelNormal',
      'mining.metricAsics',
      'mining.threads',
      'selfHost.modeLocal',
      'send.total',
      'servicesDirectory.tagApp',
      'servicesDirectory.whitepaperName',
      'transactionView.blueScore',
      'transactionView.status',
      'txDetail.status',
      'version.desktop',
    ],
  },
};
