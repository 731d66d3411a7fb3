// What the catalog checks know of the texts. The rules of one language lie in languages/.

export type Check =
  | 'form'
  | 'keys'
  | 'names in braces'
  | 'tags'
  | 'plurals'
  | 'symbols'
  | 'product word'
  | 'literals'
  | 'numbers'
  | 'opposites'
  | 'edges'
  | 'labels'
  | 'untranslated'
  | 'language';

export interface LanguageRules {
  /** What ends a sentence; "" where nothing does. A full stop, unless said otherwise. */
  stop?: string;
  /** Digits of its own that running text may use beside 0 to 9. */
  digits?: RegExp;
  /** Invisible characters that its spelling needs. */
  invisible?: string;
  /** Its `_many` form, for whole millions or for all large numbers, reads like `_other`. */
  manyIsOther?: true;
  /** Not written in Latin letters: a Latin word that is no name is English left over. */
  ownLetters?: true;
  /** Words and marks that it does not use, above all the wrong form of address. */
  never?: RegExp;
  /** Texts that differ on purpose, looked at by a person who reads the language. */
  accepted?: Partial<Record<Check, readonly string[]>>;
}

/** These two say more in every translation than in English: when the coins can be spent. */
export const LONGER_THAN_ENGLISH = ['balanceHero.readyAndArriving', 'balanceHero.arrivingOnly'];

/** One of these words by itself, also at the start of a sentence. `\b` knows only English letters. */
export function word(words: string): RegExp {
  return new RegExp(`(?<!\\p{L})(?:${words})(?!\\p{L})`, 'iu');
}

/** Abbreviations may end here, each language has its own. */
export const MAY_END_SHORT = /\.(?:confs(?:_\w+)?|hoursMinutes|levelOff|catUse|txCount(?:_\w+)?)$|^chat\.state\./;

/** Whoever reads one for the other does the opposite of what they want. */
export const OPPOSITES: readonly (readonly [string, string])[] = [
  ['chat.actions.mute', 'chat.actions.unmute'],
  ['chat.toast.muted', 'chat.toast.unmuted'],
  ['balanceHero.hideBalance', 'balanceHero.showBalance'],
];

/** Texts that name a control, with the labels it goes by. */
export const NAMED_LABELS: Record<string, readonly string[]> = {
  'receive.seedMoved': ['appShell.tabSettings', 'settingsPane.recoverySeed'],
  'selfHost.trayNote': ['tray.quit'],
  'connectionButton.notPairingCode': ['mainNav.host', 'selfHost.networkAccess', 'selfHost.pairPhone'],
  'daemonError.nodeBusy': ['appShell.tabSettings', 'settingsPane.networkPrivacy'],
  'mining.nodeNotReady': ['mining.startMining'],
  'restoreSeedBackup.wrongWallet': ['switchWallet.addSeparate'],
  'addAccountWallet.noPhrase': ['walletSwitcher.addSeparate'],
  'send.clipboardEmptyBody': ['send.paste'],
  'onboard.accountsNotRestored': ['walletSwitcher.addAccount'],
  'debugLogsCard.verboseHint': ['debugLogsCard.showLogs'],
  'desktopEngineDown.retryHint': ['connectionButton.chainSource'],
  'desktopEngineDown.lostBody': ['desktopEngineDown.retry'],
  'networkPrivacyCard.desktopNote': ['connectionButton.chainSource', 'mainNav.node'],
  'connectionButton.nodeNotInstalled': ['mainNav.mine', 'mainNav.node'],
  'firstRunNode.managedLater': ['mainNav.node'],
  'orbotHelp.desktopOwnNode': ['mainNav.node'],
  'orbotHelp.stepRetry': ['runOnPhoneOption.torTitle'],
  'walletSwitcher.hintAccounts': ['walletSwitcher.addAccount'],
  'watchOnAnotherDevice.otherDevice': ['onboard.watchWallet'],
  'serverError.browserClearnet': ['runInBrowserOption.title'],
  'chat.tipAddrWhy': ['chat.actions.sendVesh'],
  'chat.consentOff': ['mainNav.settings'],
  'api.unauthorized': ['mainNav.host'],
  'nodeStartDialog.rpcPrivate': ['mainNav.host'],
  'nodeStartDialog.miningConflict': ['nodeStartDialog.mining'],
  'selfHost.lastExit': ['mainNav.explore', 'desktopEngineDown.viewLogs'],
  'deviceSeedBackup.noKey': ['appShell.tabSend'],
  'send.unknownFailure': ['appShell.tabHistory'],
  'send.submitOutcomeUnknown': ['appShell.tabHistory'],
  'send.partialRecorded': ['appShell.tabHistory'],
  'serverError.browserSlow': ['appShell.tabHistory'],
  'serverError.browserUnknown': ['appShell.tabHistory'],
};

const DURATIONS = [
  'status.lessThanMinute',
  'status.aboutMinutes',
  'status.aboutHoursMinutes',
  'status.aboutHours',
];

const ELAPSED = ['zero', 'seconds', 'minutes', 'minutesSeconds'].map((key) => `formatElapsed.${key}`);

/** Texts that other texts are put into. Only a reader sees whether the whole is still a sentence. */
export const FRAMES: readonly {
  name: string;
  into: readonly string[];
  fragments: readonly string[];
  /** Stands before each fragment. */
  joint?: string;
}[] = [
  {
    name: 'secret',
    into: ['intro', 'forgotten', 'forgotLink', 'wrongSecret', 'offerBody'].map((key) => `appLockScreen.${key}`),
    fragments: ['appLockScreen.pinLower', 'appLockScreen.passphraseLower'],
  },
  {
    name: 'source',
    into: ['nodeRunner.localSyncing', 'nodeRunner.fillingSynced', 'nodeRunner.fillingSyncing'],
    fragments: ['nodeRunner.yourExistingNode', 'nodeRunner.thePublicNode'],
  },
  {
    name: 'source',
    into: ['nodeRunner.reconnecting'],
    fragments: ['nodeRunner.sourceLocal', 'nodeRunner.sourceCustom', 'nodeRunner.sourcePublic'],
  },
  {
    name: 'from',
    into: ['nodeRunner.fillingSynced', 'nodeRunner.fillingSyncing'],
    fragments: ['nodeRunner.currentlyFromDaa'],
  },
  {
    name: 'where',
    into: ['syncDestination.intro'],
    fragments: ['tor', 'thisComputer', 'publicService', 'chosenService'].map((key) => `syncDestination.${key}`),
  },
  { name: 'duration', into: ['status.etaLeft'], fragments: DURATIONS },
  { name: 'eta', into: ['balanceHero.maturingEta'], fragments: DURATIONS },
  { name: 'waited', into: ['status.warmingCountedDetailWaited', 'status.warmingDetailWaited'], fragments: DURATIONS },
  { name: 'reason', into: ['verify.invalid'], fragments: ['verify.reasonMismatch'] },
  {
    name: 'age',
    into: ['dashboardView.lastUpdated'],
    fragments: ['now', 'secondsAgo', 'minutesAgo', 'hoursAgo'].map((key) => `explorer.${key}`),
  },
  { name: 'host', into: ['bootGuard.couldNotStart'], fragments: ['bootGuard.thisSite'] },
  { name: 'version', into: ['nodeRunner.updateTo'], fragments: ['nodeRunner.latest'] },
  {
    name: 'note',
    into: ['noncustodial.noteWaited'],
    fragments: ['noncustodial.finishingMerge', 'noncustodial.waitingPrevious'],
  },
  {
    name: 'list',
    into: ['mining.firstRunInstalls'],
    fragments: [
      'installVeshNode',
      'installVeshNodeUpdate',
      'installBridge',
      'installBridgeUpdate',
      'installKaspaNode',
    ].map((key) => `mining.${key}`),
  },
  { name: 'button', into: ['whatsNew.fixesDesc'], fragments: ['walletMaintenance.consolidateOnce'] },
  { name: 'tools', into: ['whatsNew.fixesDesc'], fragments: ['appShell.tabTools'] },
  { name: 'name', into: ['onboard.selected'], fragments: ['onboard.pasted', 'onboard.pastedFromClipboard'] },
  { name: 'details', into: ['sendScene.warmingCaption'], fragments: ['sendScene.warmEta'], joint: ' · ' },
  { name: 'reason', into: ['api.triedFailure'], fragments: ['api.timedOutAfter', 'api.answeredOnHealth'] },
  { name: 'elapsed', into: ['consolidateDialog.elapsed'], fragments: ELAPSED },
  { name: 'remaining', into: ['consolidateDialog.left'], fragments: ELAPSED },
  {
    name: 'message',
    into: ['send.partialRecorded'],
    fragments: ['serverError.refused', 'noncustodial.partialSent', 'signerError.changed', 'signerError.expiry'],
  },
];
