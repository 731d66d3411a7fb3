// Notes: what a wallet owns. On the chain stands only a commitment, which says nothing to others, and later a
// nullifier, which says that some note was spent.
import sodium from 'libsodium-wrappers';
import { type Bytes, concat, hash, Reader, u64, wideHash } from './bytes';
import type { Destination, ViewKey } from './keys';

export interface Note {
  value: bigint;
  blind: Bytes;
}

/** What sender and recipient of an output both know. */
export interface OutputKeys {
  blind: Bytes;
  mask: Bytes;
  memo: Bytes;
}

export const OUTPUT_BYTES = 662;
/** Where the sender's own copy begins. */
export const COPY_AT = 568;
export const MEMO_BYTES = 512;

/** Each key seals one text only, so the nonce may stay the same. */
const NONCE = new Uint8Array(24);

/** X25519. A public key that makes it fail gives the shared secret zero: scans must survive what strangers write. */
export function exchange(secret: Bytes, publicKey: Bytes): Bytes {
  try {
    return sodium.crypto_scalarmult(secret, publicKey);
  } catch {
    return new Uint8Array(32);
  }
}

export function outputKeys(shared: Bytes, oneTimeKey: Bytes, index: number): OutputKeys {
  const keys = wideHash('output', shared, oneTimeKey, u64(index));
  return { blind: keys.slice(0, 24), mask: keys.slice(24, 32), memo: keys.slice(32) };
}

export const holderOf = (blind: Bytes, tag: Bytes) => hash('holder', tag, blind);

/** `value` in 8 bytes. */
const commitBytes = (value: Bytes, holder: Bytes) => hash('commitment', value, holder);

export const commit = (value: bigint, holder: Bytes) => commitBytes(u64(value), holder);

export function commitmentOf({ value, blind }: Note, tag: Bytes): Bytes {
  return commit(value, holderOf(blind, tag));
}

export function nullifierOf(owner: Bytes, commitment: Bytes): Bytes {
  return hash('nullifier', owner, commitment);
}

/** An output without the sender's copy. `secret` is the payment's one-time secret. */
export function sealOutput(secret: Bytes, index: number, to: Destination, value: bigint, memo: string): Bytes {
  const text = sodium.from_string(memo);
  if (text.length > MEMO_BYTES) throw new Error('A memo can have at most 512 bytes.');
  const shared = exchange(secret, to.box);
  // Everybody knows the shared secret zero, and could read the output.
  if (shared.every((byte) => byte === 0)) throw new Error('invalid recipient address');
  const keys = outputKeys(shared, sodium.crypto_scalarmult_base(secret), index);
  const filled = new Uint8Array(MEMO_BYTES);
  filled.set(text);
  return concat(commitmentOf({ value, blind: keys.blind }, to.tag), xor(u64(value), keys.mask), seal(filled, keys.memo));
}

/** The note, when the output belongs to `tag`. */
export function openOutput(output: Bytes, { blind, mask }: OutputKeys, tag: Bytes): Note | undefined {
  const value = xor(output.subarray(32, 40), mask);
  const commitment = commitBytes(value, holderOf(blind, tag));
  for (let at = 0; at < 32; at += 1) if (commitment[at] !== output[at]) return undefined;
  return { value: new Reader(value).u64(), blind };
}

/** A memo that cannot be read is empty: strangers may write anything there. */
export function openMemo(output: Bytes, { memo }: OutputKeys): string {
  const text = open(output.subarray(40, COPY_AT), memo);
  if (!text) return '';
  let end = text.length;
  while (end > 0 && text[end - 1] === 0) end -= 1;
  try {
    return sodium.to_string(text.subarray(0, end));
  } catch {
    return '';
  }
}

/** What the sender keeps on the chain for itself, so that its history survives a restore. */
export function sealCopy(from: ViewKey, output: Bytes, shared: Bytes, to: Destination): Bytes {
  return seal(concat(shared, to.box, to.tag), copyKey(from, output));
}

export function openCopy(from: ViewKey, output: Bytes): { shared: Bytes; to: Destination } | undefined {
  const copy = open(output.subarray(COPY_AT, OUTPUT_BYTES), copyKey(from, output));
  if (!copy) return undefined;
  const reader = new Reader(copy);
  return { shared: reader.take(32), to: { box: reader.take(32), tag: reader.take(14) } };
}

const copyKey = (from: ViewKey, output: Bytes) => hash('copy', from.view, output.subarray(0, 32));

const seal = (text: Bytes, key: Bytes) =>
  sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(text, null, null, NONCE, key);

function open(sealed: Bytes, key: Bytes): Bytes | undefined {
  try {
    return sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(null, sealed, null, NONCE, key);
  } catch {
    return undefined;
  }
}

const xor = (one: Bytes, other: Bytes) => one.map((byte, place) => byte ^ other[place]!);
