// Everything that needs the chat's private key. It runs in a worker: hundreds of signatures come when a room opens.
import { HDKey } from '@scure/bip32';
import { mnemonicToSeedSync, mnemonicToSeedWebcrypto } from '@scure/bip39';
import { type Event, finalizeEvent, getEventHash, getPublicKey, verifyEvent } from 'nostr-tools/pure';
import { unwrapEvent, wrapEvent } from 'nostr-tools/nip59';

export interface ChatIdentity {
  pubkey_hex: string;
  privkey_hex: string;
}

export interface UnwrappedDm {
  /** The same for the same message, however often it comes. */
  id: string;
  sender: string;
  content: string;
  created_at: number;
}

export const keyModule = { chatIdentity, signEvent, wrapDm, unwrapDm, verify_chat_event };

/** NIP-17. */
const KIND_DM = 14;

/** NIP-06: a phrase gives the same identity in every client. */
async function chatIdentity(seed: string, account: number): Promise<ChatIdentity> {
  const key = HDKey.fromMasterSeed(await masterSeed(seed)).derive(`m/44'/1237'/${account}'/0/0`).privateKey;
  if (!key) throw new Error('This key cannot chat.');
  return { pubkey_hex: getPublicKey(key), privkey_hex: toHex(key) };
}

/** A spending key is only where the derivation starts: nobody finds the way back from the chat's key. */
async function masterSeed(seed: string): Promise<Uint8Array> {
  const text = seed.trim().toLowerCase();
  if (/^[0-9a-f]{64}$/.test(text)) return fromHex(text);
  const words = text.split(/\s+/).join(' ');
  return globalThis.crypto?.subtle ? mnemonicToSeedWebcrypto(words) : mnemonicToSeedSync(words);
}

/** The signed event as JSON. */
function signEvent(privkeyHex: string, kind: number, tagsJson: string, content: string, createdAt: number): string {
  const draft = { kind, tags: JSON.parse(tagsJson) as string[][], content: wellFormed(content), created_at: createdAt };
  return eventJson(finalizeEvent(draft, fromHex(privkeyHex)));
}

/** A direct message in its two envelopes (NIP-17, NIP-59): the relay learns who gets it, and nothing else. */
function wrapDm(privkeyHex: string, peerHex: string, text: string, createdAt: number): string {
  const message = { kind: KIND_DM, tags: [['p', peerHex]], content: wellFormed(text), created_at: createdAt };
  return eventJson(wrapEvent(message, fromHex(privkeyHex), peerHex));
}

/** Fails when it is not for this key, or not signed by its sender. */
function unwrapDm(privkeyHex: string, wrapJson: string): UnwrappedDm {
  const message = unwrapEvent(JSON.parse(wrapJson) as Event, fromHex(privkeyHex));
  const { kind, content, created_at, pubkey } = message;
  if (kind !== KIND_DM || typeof content !== 'string' || !isTime(created_at)) throw new Error('This is no direct message.');
  // The sender may have written any id, also that of another message.
  return { id: getEventHash(message), sender: pubkey, content, created_at };
}

/** Whether id and signature fit, and the date is one that can be shown. */
function verify_chat_event(json: string): boolean {
  try {
    const event = JSON.parse(json) as Event;
    const isPlain = Number.isInteger(event.kind) && isTime(event.created_at) && isKey(event.id) && isKey(event.pubkey);
    return isPlain && verifyEvent(event);
  } catch {
    return false;
  }
}

const isKey = (text: string) => /^[0-9a-f]{64}$/.test(text);
/** Seconds. Beyond the year 9999 no calendar has a name for the day. */
const isTime = (at: number) => Number.isInteger(at) && at >= 0 && at < 253_402_300_800;

function eventJson({ id, pubkey, created_at, kind, tags, content, sig }: Event): string {
  return JSON.stringify({ id, pubkey, created_at, kind, tags, content, sig });
}

/** Half a character would be signed as one text and sent as another. */
const wellFormed = (text: string) => new TextDecoder().decode(new TextEncoder().encode(text));

const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

function fromHex(text: string): Uint8Array {
  return Uint8Array.from(text.match(/../g) ?? [], (digits) => Number.parseInt(digits, 16));
}
