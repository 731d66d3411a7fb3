import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // The familiar address; second words for "kata sandi", "layanan dompet", "kesalahan", "offline", "pool", "relay" and
  // "pantau"; a dash without its spaces.
  never:
    /(?<!\p{L})(?:kamu|(?:alamat|dana|dompet|frasa|koin|kunci|pindaian|ponsel|saldo)mu|frasa sandi|daemon|galat|eror|daring|luring|kolam (?:penambangan|vesh)|relai|mengawasi)(?!\p{L})|[^\s]—|—[^\s]/iu,
  accepted: {
    // Words that Indonesian has taken over, and names.
    untranslated: [
      'app.connectPillZk',
      'chat.state.offline',
      'contactsCard.edit',
      'dashboardView.estHashrate',
      'dashboardView.offline',
      'debugLogsCard.normal',
      'diagnostics.levelNormal',
      'logParts.node',
      'mainNav.node',
      'mining.metricBridge',
      'nodeRunner.mode',
      'nodeRunner.webEyebrow',
      'send.total',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.explorerName',
      'servicesDirectory.tagColdStorage',
      'servicesDirectory.whitepaperName',
      'transactionView.status',
      'txDetail.status',
      'version.desktop',
    ],
  },
};
