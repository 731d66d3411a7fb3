// Phrases, keys, addresses and signed messages. From a spending key come the owner's keys, which sign, and the view
// secret, which finds notes; from these the address.
import { generateMnemonic, mnemonicToSeedSync, validateMnemonic } from '@scure/bip39';
import { wordlist } from '@scure/bip39/wordlists/english.js';
import sodium from 'libsodium-wrappers';
import { type Bytes, concat, equal, fromHex, hash, Reader, toHex, u32, u8 } from './bytes';

export type Network = 'mainnet' | 'testnet';

/** What an address says: `box` encrypts for the owner, `tag` says whose signature spends. */
export interface Destination {
  box: Bytes;
  tag: Bytes;
}

/** Sees everything a wallet has and does, and cannot spend. */
export interface ViewKey {
  owner: Bytes;
  view: Bytes;
  self: Destination;
}

/** By the byte that stands for each. */
export const NETWORKS: readonly Network[] = ['mainnet', 'testnet'];
const PREFIXES: Record<string, Network> = {
  vesh: 'mainnet',
  veshtest: 'testnet',
  torvane: 'mainnet',
  torvanetest: 'testnet',
};
const LETTERS = 'qpzry9x8gf2tvdw0s3jn54khce6mua7l';

export function newPhrase(): string {
  return generateMnemonic(wordlist, 128);
}

export function isPhrase(text: string): boolean {
  return validateMnemonic(tidy(text), wordlist);
}

/** The first word that no phrase has. Of one that is still being typed, the last word may be unfinished. */
export function strangeWord(text: string, isFinished: boolean): string | undefined {
  const words = tidy(text).split(' ');
  const open = isFinished || /\s$/.test(text) ? undefined : words.pop();
  const strange = words.find((word) => !wordlist.includes(word));
  return strange ?? (open && !wordlist.some((word) => word.startsWith(open)) ? open : undefined);
}

const tidy = (phrase: string) => phrase.normalize('NFKD').trim().toLowerCase().split(/\s+/).join(' ');

/** The last phrase and its seed, which is slow to make on purpose. */
let lastSeed: { words: string; seed: Bytes } | undefined;

export function forgetSeed(): void {
  lastSeed = undefined;
}

/** The spending key of one account of a phrase. */
export function accountKey(phrase: string, account: number): Bytes {
  const words = tidy(phrase);
  if (!validateMnemonic(words, wordlist)) throw new Error('This is not a valid recovery phrase.');
  if (lastSeed?.words !== words) lastSeed = { words, seed: mnemonicToSeedSync(words) };
  return hash('account', lastSeed.seed, u32(account));
}

/** Has the platform make the seed, where it can do so beside the page. */
export async function rememberSeed(phrase: string, derive: (words: string) => Promise<Bytes>): Promise<void> {
  const words = tidy(phrase);
  if (lastSeed?.words !== words) lastSeed = { words, seed: await derive(words) };
}

/** Of 64 hexadecimal digits, or of a phrase: its account 0. */
export function spendKey(seed: string): Bytes {
  return /^[0-9a-f]{64}$/i.test(seed) ? fromHex(seed) : accountKey(seed, 0);
}

const ownerKeys = (spend: Bytes) => sodium.crypto_sign_seed_keypair(hash('owner', spend));

export function viewKeyOf(spend: Bytes): ViewKey {
  return viewKey(ownerKeys(spend).publicKey, hash('view', spend));
}

function viewKey(owner: Bytes, view: Bytes): ViewKey {
  return { owner, view, self: { box: sodium.crypto_scalarmult_base(view), tag: tagOf(owner) } };
}

export const tagOf = (owner: Bytes) => hash('tag', owner).subarray(0, 14);

export function viewKeyHex({ owner, view }: ViewKey): string {
  return toHex(concat(owner, view, hash('view check', owner, view)));
}

export function readViewKey(text: string): ViewKey {
  const reader = new Reader(fromHex(text, 96));
  const [owner, view, check] = [reader.take(32), reader.take(32), reader.take(32)];
  if (!equal(check, hash('view check', owner, view))) throw new Error('This is not a valid viewing key.');
  return viewKey(owner, view);
}

export function addressOf({ box, tag }: Destination, network: Network): string {
  const payload = concat(mixed(tag, box), box);
  const bytes = concat(payload, checksum(payload, network));
  let bits = 0;
  let count = 0;
  let text = network === 'mainnet' ? 'vesh:' : 'veshtest:';
  for (const byte of bytes) {
    bits = (bits << 8) | byte;
    count += 8;
    for (; count >= 5; count -= 5) text += LETTERS[(bits >> (count - 5)) & 31];
    bits &= 31;
  }
  return text;
}

export function readAddress(text: string): Destination & { network: Network } {
  const [, prefix = '', letters = ''] = /^([a-z]+):([a-z0-9]{80})$/.exec(text.trim().toLowerCase()) ?? [];
  const network = Object.hasOwn(PREFIXES, prefix) ? PREFIXES[prefix] : undefined;
  const bytes = network && readLetters(letters);
  if (!bytes || !equal(bytes.subarray(46), checksum(bytes.subarray(0, 46), network))) {
    throw new Error('This is not a valid address.');
  }
  const box = bytes.slice(14, 46);
  return { box, tag: mixed(bytes.subarray(0, 14), box), network };
}

function readLetters(letters: string): Bytes | undefined {
  const bytes = new Uint8Array(50);
  let bits = 0;
  let count = 0;
  let at = 0;
  for (const letter of letters) {
    const five = LETTERS.indexOf(letter);
    if (five < 0) return undefined;
    bits = (bits << 5) | five;
    count += 5;
    if (count < 8) continue;
    count -= 8;
    bytes[at] = bits >> count;
    at += 1;
    bits &= (1 << count) - 1;
  }
  return bytes;
}

/** Hides the tag behind the box, so that nobody can make an address that begins like another one out of its parts. */
function mixed(tag: Bytes, box: Bytes): Bytes {
  const mix = hash('mix', box);
  return tag.map((byte, place) => byte ^ mix[place]!);
}

const checksum = (payload: Bytes, network: Network) =>
  hash('address', u8(NETWORKS.indexOf(network)), payload).subarray(0, 4);

/** Whoever gets the signature can watch the wallet from then on: it begins with the viewing key. */
export function signMessage(spend: Bytes, message: string): string {
  const key = viewKeyOf(spend);
  const signature = sodium.crypto_sign_detached(messageHash(key.self, message), ownerKeys(spend).privateKey);
  return viewKeyHex(key) + toHex(signature);
}

/** False for another signer or text; fails when address or signature are no such thing. */
export function verifyMessage(address: string, message: string, signature: string): boolean {
  const { box, tag } = readAddress(address);
  const bytes = fromHex(signature, 160);
  const key = readViewKey(toHex(bytes.subarray(0, 96)));
  if (!equal(key.self.box, box) || !equal(key.self.tag, tag)) return false;
  return sodium.crypto_sign_verify_detached(bytes.subarray(96), messageHash(key.self, message), key.owner);
}

const messageHash = ({ box }: Destination, message: string) => hash('message', box, sodium.from_string(message));

/** Signs as the owner of a spending key. */
export function signAsOwner(spend: Bytes, digest: Bytes): Bytes {
  return sodium.crypto_sign_detached(digest, ownerKeys(spend).privateKey);
}
