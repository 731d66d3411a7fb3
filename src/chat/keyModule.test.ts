import { finalizeEvent, generateSecretKey, getPublicKey } from 'nostr-tools/pure';
import { createRumor, createSeal, createWrap, unwrapEvent, wrapEvent } from 'nostr-tools/nip59';
import { expect, test } from 'vitest';
import { keyModule } from './keyModule';

const { chatIdentity, signEvent, wrapDm, unwrapDm, verify_chat_event } = keyModule;
const PHRASE = 'leader monkey parrot ring guide accident before fence cannon height naive bean';
const hex = (key: Uint8Array) => Buffer.from(key).toString('hex');
const peer = generateSecretKey();

test('a phrase gives the identity that other clients derive from it (NIP-06)', async () => {
  const identity = {
    pubkey_hex: '17162c921dc4d2518f9a101db33695df1afb56ab82f5ff3e5da6eec3ca5cd917',
    privkey_hex: '7f7ff03d123792d6ac594bfa67bf6d0c0ab55b6b1fdb6249303fe861f1ccba9a',
  };
  expect(await chatIdentity(PHRASE, 0)).toEqual(identity);
  expect(await chatIdentity(`  ${PHRASE.toUpperCase().replaceAll(' ', '\n ')} `, 0)).toEqual(identity);
  expect(await chatIdentity(PHRASE, 1)).not.toEqual(identity);
});

test('a spending key is never the chat key', async () => {
  const spendingKey = '5eed'.repeat(16);
  const { privkey_hex, pubkey_hex } = await chatIdentity(spendingKey, 0);
  expect([privkey_hex, pubkey_hex]).not.toContain(spendingKey);
  expect(pubkey_hex).not.toBe(getPublicKey(Buffer.from(spendingKey, 'hex')));
  expect(await chatIdentity(spendingKey.toUpperCase(), 0)).toEqual({ privkey_hex, pubkey_hex });
});

test('what it signs and seals, the protocol library reads; and the other way round', async () => {
  const { privkey_hex, pubkey_hex } = await chatIdentity(PHRASE, 0);
  const json = signEvent(privkey_hex, 1, '[["t","vesh-global"]]', 'Half an emoji: \uD83D', 1_700_000_000);
  expect(verify_chat_event(json)).toBe(true);
  expect(JSON.parse(json)).toMatchObject({ pubkey: pubkey_hex, created_at: 1_700_000_000, content: 'Half an emoji: \uFFFD' });

  const wrap = JSON.parse(wrapDm(privkey_hex, getPublicKey(peer), 'Hello', 1_700_000_000));
  expect(wrap).toMatchObject({ kind: 1_059, tags: [['p', getPublicKey(peer)]] });
  expect(unwrapEvent(wrap, peer)).toMatchObject({ kind: 14, content: 'Hello', pubkey: pubkey_hex });

  const answer = wrapEvent({ kind: 14, tags: [['p', pubkey_hex]], content: 'Hi', created_at: 1_700_000_000 }, peer, pubkey_hex);
  expect(unwrapDm(privkey_hex, JSON.stringify(answer))).toMatchObject({ sender: getPublicKey(peer), content: 'Hi', created_at: 1_700_000_000 });
  expect(() => unwrapDm(hex(generateSecretKey()), JSON.stringify(answer))).toThrow('invalid MAC');
});

test('nobody chooses what a message is called, nor sends something else as one', async () => {
  const { privkey_hex, pubkey_hex } = await chatIdentity(PHRASE, 0);
  const seal = (kind: number, more: object = {}) => {
    const rumor = { ...createRumor({ kind, tags: [], content: 'Hi', created_at: 1_700_000_000 }, peer), ...more };
    return JSON.stringify(createWrap(createSeal(rumor, peer, pubkey_hex), pubkey_hex));
  };
  const { id } = unwrapDm(privkey_hex, seal(14));
  expect(unwrapDm(privkey_hex, seal(14, { id: 'sent-1-abcdef' })).id).toBe(id);
  expect(() => unwrapDm(privkey_hex, seal(1))).toThrow('This is no direct message.');
  expect(() => unwrapDm(privkey_hex, seal(14, { created_at: 1e15 }))).toThrow('This is no direct message.');
  expect(() => unwrapDm(privkey_hex, seal(14, { pubkey: pubkey_hex }))).toThrow('does not match');
});

test.for<[string, (event: object) => object]>([
  ['another text', (event) => ({ ...event, content: 'Bye' })],
  ['a damaged signature', (event) => ({ ...event, sig: '00'.repeat(64) })],
  ['a date that no calendar knows', () => finalizeEvent({ kind: 1, tags: [], content: '', created_at: 1e15 }, peer)],
  ['half a second', () => finalizeEvent({ kind: 1, tags: [], content: '', created_at: 0.5 }, peer)],
  ['nothing at all', () => ({})],
])('%s is not taken for signed', ([, spoil]) => {
  const event = finalizeEvent({ kind: 1, tags: [], content: 'Hi', created_at: 1_700_000_000 }, peer);
  expect(verify_chat_event(JSON.stringify(event))).toBe(true);
  expect(verify_chat_event(JSON.stringify(spoil(event)))).toBe(false);
});
