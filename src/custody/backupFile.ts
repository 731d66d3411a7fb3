// The one form in which a key leaves this device: sealed under a passphrase, in a file.
import '../i18n/en/additions';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';
import { fieldsOf, listOf } from '../platform/storedValue';
import type { Network } from '../ledger/keys';
import { estimateDaaScore } from './birthdays';
import { isSeedText } from './deviceSeeds';
import { fromBase64, openSealed, type SealedSecret, sealText } from './sealing';

const MAGIC = 'vesh-wallet-backup';
const VERSION = 3;
/** A backup of a thousand accounts has 10,000 characters. */
const LONGEST_FILE = 1_000_000;
const MOST_ACCOUNTS = 1_000;

export interface RestoredBackup {
  /** A key, or a recovery phrase. */
  seedHex: string;
  /** 0 when unknown. */
  birthday: number;
  network: Network;
  /** The highest account of the phrase that had a wallet. */
  accounts: number;
  /** Each account above 0 that had one. */
  accountList: number[];
}

/** Gives the text of the file. */
export async function writeBackupFile(
  seed: string,
  passphrase: string,
  network: Network,
  birthday: number,
  accounts = 0,
  accountList: readonly number[] = [],
): Promise<string> {
  const { saltB64, ivB64, ciphertextB64 } = await sealText(seed, passphrase);
  const file = {
    magic: MAGIC,
    version: VERSION,
    kind: 'device-seed',
    network,
    birthday,
    accounts: wholeAbove0([accounts])[0] ?? 0,
    ...(accountList.length > 0 && { accountList: wholeAbove0(accountList) }),
    saltB64,
    ivB64,
    ciphertextB64,
    createdUnix: Math.floor(clock.now() / 1_000),
  };
  return JSON.stringify(file, null, 2);
}

/** The error says what is wrong with the file or the passphrase. */
export async function readBackupFile(text: string, passphrase: string): Promise<RestoredBackup> {
  const file = parseFile(text);
  const accounts = wholeAbove0([file.accounts])[0] ?? 0;
  const listed = wholeAbove0(listOf(file.accountList));
  // Nobody vouches for these numbers, and each account means work.
  if (listed.length > MOST_ACCOUNTS || (listed.length === 0 && accounts > MOST_ACCOUNTS)) {
    throw damaged();
  }
  const opened = await openSealed(sealedPart(file), passphrase);
  if (opened === undefined) throw new Error(t('backupFile.wrongPassphrase'));
  const seed = opened.trim();
  if (!isSeedText(seed)) throw new Error(t('backupFile.noSeed'));
  const [birthday = 0] = wholeAbove0([file.birthday]);
  return {
    seedHex: seed,
    // From one that is still to come, the wallet would look empty.
    birthday: birthday > estimateDaaScore() ? 0 : birthday,
    network: file.network === 'testnet' ? 'testnet' : 'mainnet',
    accounts,
    accountList: listed.length > 0 ? listed : Array.from({ length: accounts }, (_, place) => place + 1),
  };
}

function parseFile(text: string): Readonly<Record<string, unknown>> {
  if (text.length > LONGEST_FILE) throw new Error(t('backupFile.notOurs'));
  let file: Readonly<Record<string, unknown>> = {};
  try {
    // Notes and mails break long lines, and have blanks of their own, some of them invisible. No value has any.
    file = fieldsOf(JSON.parse(text.replaceAll(/[\s\p{Cf}]/gu, '')));
  } catch {
    if (text.includes(`"${MAGIC}"`)) throw damaged();
  }
  if (file.magic !== MAGIC) throw new Error(t('backupFile.notOurs'));
  if (Number(file.version ?? VERSION) > VERSION) throw new Error(t('backupFile.newer'));
  return file;
}

/** What can be seen to be damaged is not blamed on the passphrase. */
function sealedPart({ saltB64, ivB64, ciphertextB64 }: Readonly<Record<string, unknown>>): SealedSecret {
  const sealed = { saltB64: String(saltB64), ivB64: String(ivB64), ciphertextB64: String(ciphertextB64) };
  const [salt, iv, ciphertext] = [sealed.saltB64, sealed.ivB64, sealed.ciphertextB64].map(lengthOf);
  if (salt !== 16 || iv !== 12 || !(ciphertext! > 16)) throw damaged();
  return sealed;
}

/** In bytes. */
function lengthOf(base64: string): number {
  try {
    return fromBase64(base64).length;
  } catch {
    return 0;
  }
}

const damaged = () => new Error(t('backupFile.damaged'));

/** Each once, the lowest first. */
function wholeAbove0(values: readonly unknown[]): number[] {
  const whole = values.map((value) => Math.floor(Number(value))).filter((value) => value > 0 && Number.isSafeInteger(value));
  return [...new Set(whole)].sort((a, b) => a - b);
}
