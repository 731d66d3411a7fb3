import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  stop: '。',
  // Half-width marks inside Japanese, and second words for what has one already.
  never: /[！，．『』]|(?<=[ぁ-んァ-ヶー一-龠])[.?](?![a-z])|パスフレーズ|シードフレーズ|復元フレーズ|トランザクション|デーモン|ビューキー/u,
  accepted: {
    // The full-width bracket brings its own space.
    edges: ['nodeRunner.currentlyFromDaa'],
    // Each of two amounts has its unit.
    'product word': ['send.splitProgress'],
    // English spells these numbers out, or says "a minute or two".
    numbers: [
      'batchSend.fewNotes',
      'batchSend.intro',
      'dashboardView.trailingHour',
      'dashboardView.updatesEvery',
      'fmtEta.underMinute',
      'history.recovering',
      'hooks.underMinuteLeft',
      'mining.chooserIntro',
      'mining.updatesEvery',
      'noncustodial.couldNotPrepareComplete',
      'noncustodial.fewerThanThree',
      'noncustodial.fragmentedDefault',
      'noncustodial.nothingSent',
      'recoverWallet.nothingLost',
      'restoreFromBackup.rebuildNote',
      'restoreSeedBackup.restored',
      'send.manyNotes',
      'sendScene.slowCaption',
      'serverError.browserUnknown',
      'status.lessThanMinute',
      'walletMaintenance.intro',
    ],
    // Names, and what the app, the node or the reader compares letter by letter.
    untranslated: [
      'mining.yourAddress',
      'selfHost.explorerApi',
      'servicesDirectory.aiUncensoredName',
    ],
  },
};
