import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  manyIsOther: true,
  // The courtesy form, accents the wrong way round, other marks than ' and “ ”, and second words for "portafoglio" and "password".
  never:
    /(?<=[\p{L},] )(?:Lei|Le|Suo|Sua|Suoi|Sue)(?!\p{L})|(?:ch|(?<!\p{L})n)è(?!\p{L})|E'|[’«»]|\p{L} [:;?%]|(?<!Vesh |vesh-)[Ww]allet(?!d)|[Pp]assphrase/u,
  accepted: {
    symbols: ['diagnostics.slowestScreens'],
    // "Every two seconds" takes a digit.
    numbers: ['dashboardView.updatesEvery', 'mining.updatesEvery'],
    // Words that Italian has taken over, and names.
    untranslated: [
      'addressView.privacy',
      'app.chat',
      'appShell.confs_one',
      'blockView.blueScore',
      'blockView.no',
      'chat.state.live',
      'chat.state.offline',
      'confirmations.confs_one',
      'dashboardView.blueScore',
      'dashboardView.live',
      'dashboardView.liveDot',
      'dashboardView.offline',
      'mining.metricBridge',
      'mining.password',
      'mining.webEyebrow',
      'nodeRunner.presetMining',
      'nodeStartDialog.mining',
      'send.max',
      'serviceLogsDialog.live',
      'services.statusLive',
      'servicesDirectory.aiUncensoredName',
      'servicesDirectory.communityName',
      'servicesDirectory.tagApp',
      'servicesDirectory.tagSelfHosted',
      'servicesDirectory.veshPoolLabel',
      'servicesDirectory.whitepaperName',
      'switchWallet.account',
      'transactionView.blueScore',
      'version.desktop',
      'walletSwitcher.account',
    ],
  },
};
