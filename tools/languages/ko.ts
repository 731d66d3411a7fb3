import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  ownLetters: true,
  // The stiff forms, second words for what has one already, and a particle that fits only some of the words before it.
  never:
    /[!&]|십시오|니까\?|당신|암호문구|시드 구문|조회 키|사용 키|병합(?! 채굴)|브릿지|데몬|트랜잭션|공개 (?:지갑 )?(?:서비스|노드)|(?<!\{\{(?:source|where))\}\}(?:[을를은는가와과로]|으로)(?![가-힣(])/u,
  accepted: {
    // The particle follows the bracket at once.
    edges: ['nodeRunner.currentlyFromDaa'],
    // "16진수" is "hex", "0보다 큰" is "positive"; the others are words in English.
    numbers: [
      'batchSend.feeError',
      'batchSend.fewNotes',
      'dashboardView.trailingHour',
      'dashboardView.updatesEvery',
      'fmtEta.underMinute',
      'history.recovering',
      'hooks.underMinuteLeft',
      'mining.chooserIntro',
      'mining.updatesEvery',
      'noncustodial.fewerThanThree',
      'onboard.importPlaceholder',
      'onboard.seedLabel',
      'recoverWallet.errNotSecret',
      'recoverWallet.nothingLost',
      'recoverWallet.seedLabel',
      'restoreFromBackup.rebuildNote',
      'restoreSeedBackup.restored',
      'sendScene.slowCaption',
      'serverError.browserUnknown',
      'status.lessThanMinute',
    ],
    // Names and acronyms, and what the app, the node or the reader compares letter by letter.
    untranslated: [
      'servicesDirectory.aiUncensoredAction',
      'servicesDirectory.aiUncensoredName',
    ],
  },
};
