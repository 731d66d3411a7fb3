// The desktop host's own wallet store, in a file that a passphrase may seal, and the backups beside it.
import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { SavedFile, VaultStatus } from '../../src/platform/desktopHostMessages';
import { Refusal } from '../http';
import { readText, writeText } from './files';

/** The wallet that the host keeps for the app: its token with the wallet service. The spending key lives in the app. */
interface HostWallet {
  /**
   * 32 random bytes as 64 hex digits.
   */
  token: string;
}

/**
 * Stands in every sealed text and tells it from a plain one.
 */
const MAGIC = 'vesh-host-wallet';

/**
 * The file decides the state: missing, plain or sealed. Memory holds the wallet and, for a sealed
 * file, the passphrase, so that a later `renew` can seal the new wallet without asking again.
 */
export class Vault {
  readonly backupFolder: string;
  readonly #file: string;
  /** Unknown while locked. */
  #wallet: HostWallet | undefined;
  /** Empty while the file is not sealed. */
  #passphrase = '';

  constructor(folder: string) {
    this.#file = join(folder, 'vault.json');
    this.backupFolder = join(folder, 'backups');
    const stored = readText(this.#file);
    if (stored && !isSealed(stored)) this.#wallet = JSON.parse(stored);
  }

  /**
   * Read from the file at each call. A missing file counts as unlocked, since there is nothing to
   * open; a sealed one does only while its wallet is in memory.
   */
  get status(): VaultStatus {
    const stored = readText(this.#file);
    const state = !stored ? 'missing' : isSealed(stored) ? 'encrypted' : 'watchonly';
    return { state, unlocked: state !== 'encrypted' || this.#wallet !== undefined };
  }

  /** Of a host that has none yet, a new one. */
  async wallet(): Promise<HostWallet> {
    if (this.#wallet) return this.#wallet;
    if (!this.status.unlocked) throw new Refusal(423, 'The wallet is locked.');
    return this.renew();
  }

  /** Another wallet takes the place of this one. */
  async renew(): Promise<HostWallet> {
    const wallet = { token: randomBytes(32).toString('hex') };
    // Written before the field changes: if writing fails, the wallet in memory is still the one in
    // the file.
    writeText(this.#file, this.#passphrase ? await seal(wallet, this.#passphrase) : JSON.stringify(wallet));
    this.#wallet = wallet;
    return wallet;
  }

  async unlock(passphrase: string): Promise<void> {
    const stored = readText(this.#file);
    if (!stored || !isSealed(stored)) throw new Refusal(409, 'This wallet has no passphrase.');
    // A wrong passphrase throws here, before either field is touched, so the vault stays as it
    // was.
    this.#wallet = await open(stored, passphrase);
    this.#passphrase = passphrase;
  }

  /**
   * Also changes an existing passphrase, but not while locked: `wallet()` then refuses with 423.
   * Without a wallet, it first makes one.
   */
  async protect(passphrase: string): Promise<void> {
    await this.#sealWith(passphrase, await this.wallet());
  }

  lock(): void {
    // A plain file would still count as unlocked after its wallet was dropped, and the next
    // `wallet()` would then replace it with a new one.
    if (this.status.state !== 'encrypted') throw new Refusal(409, 'Set a passphrase first.');
    this.#wallet = undefined;
    this.#passphrase = '';
  }

  async #sealWith(passphrase: string, wallet: HostWallet): Promise<void> {
    // Checked before anything is written, so a refusal leaves file and memory alone. `protect` and
    // `restore` both come through here.
    if (passphrase.length < 8) throw new Refusal(400, 'Use at least 8 characters.');
    writeText(this.#file, await seal(wallet, passphrase));
    this.#wallet = wallet;
    this.#passphrase = passphrase;
  }

  /**
   * The backup has a passphrase of its own; the one that seals the vault is neither asked for nor
   * changed.
   */
  async backUp(passphrase: string): Promise<SavedFile> {
    return this.saveBackup('vesh-desktop-backup', await seal(await this.wallet(), passphrase));
  }

  async restore(path: string, backupPassphrase: string, passphrase: string): Promise<void> {
    const backup = this.readBackup(path);
    if (!isSealed(backup)) throw new Refusal(400, "This is not a backup of this computer's wallet.");
    // The backup is opened before the vault is written, so a wrong backup passphrase costs
    // nothing. From then on `passphrase` seals the restored wallet, which takes the place of the
    // present one.
    await this.#sealWith(passphrase, await open(backup, backupPassphrase));
  }

  saveBackup(name: string, contents: string): SavedFile {
    mkdirSync(this.backupFolder, { recursive: true });
    const path = join(this.backupFolder, `${name}-${Date.now()}.json`);
    writeFileSync(path, contents, { mode: 0o600, flag: 'wx' }); // never over another backup
    return { path, folder: this.backupFolder };
  }

  /** The newest first. */
  backups(): string[] {
    if (!existsSync(this.backupFolder)) return [];
    const paths = readdirSync(this.backupFolder).map((name) => join(this.backupFolder, name));
    return paths.sort((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs);
  }

  /** Backups may lie anywhere, for example on a stick; other files are none of the app's business. */
  readBackup(path: string): string {
    const text = path.endsWith('.json') ? readText(path) : undefined;
    if (text === undefined) throw new Refusal(404, 'There is no backup file at this place.');
    return text;
  }
}

/**
 * A plain vault file holds just a token in hex digits, so the marker cannot turn up in it by
 * chance.
 */
const isSealed = (text: string) => text.includes(MAGIC);

const keyOf = promisify<string, Buffer, number, Buffer>(scrypt);

/**
 * Salt and iv are new each time, so the same wallet and passphrase give a different text, and no
 * iv is used again with the same key. The 16 bytes of the tag follow the encrypted ones: a wallet
 * of 76 bytes of JSON becomes 92 bytes, or 184 hex digits.
 */
async function seal(wallet: HostWallet, passphrase: string): Promise<string> {
  const salt = randomBytes(16);
  const iv = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', await keyOf(passphrase, salt, 32), iv);
  const text = Buffer.concat([cipher.update(JSON.stringify(wallet)), cipher.final(), cipher.getAuthTag()]);
  return JSON.stringify({ magic: MAGIC, salt: salt.toString('hex'), iv: iv.toString('hex'), sealed: text.toString('hex') });
}

/**
 * Takes apart what `seal` joined: the last 16 bytes are the tag, the rest the wallet. `final()`
 * throws when the tag does not fit the key and the bytes. A damaged text ends in the same refusal
 * as a wrong passphrase.
 */
async function open(text: string, passphrase: string): Promise<HostWallet> {
  try {
    const { salt, iv, sealed } = JSON.parse(text);
    const bytes = Buffer.from(sealed, 'hex');
    const decipher = createDecipheriv('aes-256-gcm', await keyOf(passphrase, Buffer.from(salt, 'hex'), 32), Buffer.from(iv, 'hex'));
    decipher.setAuthTag(bytes.subarray(-16));
    return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(0, -16)), decipher.final()]).toString());
  } catch {
    throw new Refusal(403, 'Wrong passphrase.');
  }
}
