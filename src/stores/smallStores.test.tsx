import { afterEach, describe, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { accessTokenFieldShown, setAccessTokenFieldShown } from './accessTokenField';
import {
  balancesHidden,
  onBalancesHiddenChange,
  setBalancesHidden,
  toggleHideBalances,
  useHideBalances,
} from './hideBalances';
import { loadLastKnown, saveLastKnown } from './lastKnown';
import { forgetSendDraftOf, loadSendDraft, saveSendDraft } from './sendDraft';
import { forgetSentDms, loadSentDms, recordSentDm, SENT_DMS_MOST, SENT_DMS_PER_PEER } from './sentDms';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);

afterEach(() => replaceClock());

describe('hidden amounts', () => {
  test('hide on every screen and in every tab', async () => {
    const Screen = () => (useHideBalances() ? 'hidden' : 'shown');
    const { host } = await renderPage(
      <>
        <Screen />, <Screen />
      </>,
    );
    await happen(toggleHideBalances);
    expect(host.textContent).toBe('hidden, hidden');
    expect(localStorage.getItem('hide_balances')).toBe('1');
    await happen(() => {
      localStorage.removeItem('hide_balances');
      dispatchEvent(new StorageEvent('storage', { key: 'hide_balances' }));
    });
    expect(host.textContent).toBe('shown, shown');
  });

  test('stay hidden when storage refuses to keep it', () => {
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('No room.', 'QuotaExceededError');
    });
    const heard = vi.fn<() => void>();
    const stop = onBalancesHiddenChange(heard);
    setBalancesHidden(true);
    expect(balancesHidden()).toBe(true);
    stop();
    setBalancesHidden(false);
    expect(balancesHidden()).toBe(false);
    expect(heard).toHaveBeenCalledTimes(1);
  });
});

test('the field for access tokens is shown on demand', () => {
  expect(accessTokenFieldShown()).toBe(false);
  setAccessTokenFieldShown(true);
  expect(accessTokenFieldShown()).toBe(true);
  setAccessTokenFieldShown(false);
  expect(localStorage).toHaveLength(0);
});

test('the last known balance is whole, or none', () => {
  const balance = { balanceTv: 5, spendableTv: 4, maturingTv: 1, noteCount: 2, ts: 1_000 };
  saveLastKnown(balance);
  expect(loadLastKnown()).toEqual(balance);
  localStorage.setItem('last_known_default', '{"balanceTv":5}');
  expect(loadLastKnown()).toEqual({ balanceTv: 5, spendableTv: 0, maturingTv: 0, noteCount: 0, ts: 0 });
  localStorage.setItem('last_known_default', '{"balanceTv":"5"}');
  expect(loadLastKnown()).toBeUndefined();
});

describe('a payment being typed', () => {
  const draft = { to: 'vesh:friend', amount: '1.5', memo: '' };

  test('is offered to its own wallet, for a day', async () => {
    const time = new TestClock();
    saveSendDraft(A, draft);
    expect(loadSendDraft(B)).toBeUndefined();
    expect(loadSendDraft(undefined)).toBeUndefined();
    await time.pass(24 * 3_600_000 - 1);
    expect(loadSendDraft(A)).toEqual(draft);
    await time.pass(1);
    expect(loadSendDraft(A)).toBeUndefined();
    expect(localStorage).toHaveLength(0);
  });

  test('goes when its fields are emptied or its wallet is', () => {
    saveSendDraft(A, draft);
    forgetSendDraftOf(B);
    expect(loadSendDraft(A)).toEqual(draft);
    forgetSendDraftOf(A);
    expect(loadSendDraft(A)).toBeUndefined();
    saveSendDraft(A, draft);
    saveSendDraft(A, { to: '', amount: '', memo: '' });
    expect(localStorage).toHaveLength(0);
  });

  test('leaves out a phrase that was pasted there, also as a list', () => {
    const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'.split(' ');
    saveSendDraft(A, { ...draft, memo: words.map((word, place) => `${place + 1}. ${word}`).join('\n') });
    expect(loadSendDraft(A)).toEqual(draft);
  });

  test('keeps a note that is as long as a phrase', () => {
    const memo = 'Terima kasih banyak atas makan malam kemarin, sampai jumpa lagi minggu depan bersama teman lain.';
    saveSendDraft(A, { ...draft, memo });
    expect(loadSendDraft(A)).toEqual({ ...draft, memo });
  });

  test.for(['{', 'null', `{"token":"${A}"}`, `{"token":5,"at":${Date.now()}}`])('stored as %s is none', (stored) => {
    localStorage.setItem('send_draft_v1', stored);
    expect(loadSendDraft(A)).toBeUndefined();
  });
});

describe('sent direct messages', () => {
  const dm = (n: number, peer = 'peer') => ({ id: `sent-${n}`, peer, content: `Hello ${n}`, created_at: n });

  test('are kept once, in order, the newest of each peer', () => {
    for (let n = SENT_DMS_PER_PEER; n >= 0; n -= 1) recordSentDm(A, dm(n));
    recordSentDm(A, dm(7));
    const kept = loadSentDms(A).get('peer')!;
    expect(kept).toHaveLength(SENT_DMS_PER_PEER);
    expect([kept[0], kept.at(-1)]).toEqual([dm(1), dm(SENT_DMS_PER_PEER)]);
  });

  test('leave room for the keys in the same storage: the oldest of all go first', () => {
    const content = 'x'.repeat(SENT_DMS_MOST / 4);
    for (const n of [3, 1, 5, 2, 4]) recordSentDm(A, { ...dm(n, `peer ${n % 2}`), content });
    const kept = [...loadSentDms(A).values()].flat().map(({ created_at }) => created_at);
    expect(new Set(kept)).toEqual(new Set([2, 3, 4, 5]));
  });

  test.for(['propertyIsEnumerable', '__proto__', 'constructor', ''])('wallets and peers may be called "%s"', (name) => {
    expect(loadSentDms(name).size).toBe(0);
    recordSentDm(name, dm(1, name));
    recordSentDm(A, dm(2));
    expect([...loadSentDms(name)]).toEqual([[name, [dm(1, name)]]]);
    forgetSentDms(name);
    expect(loadSentDms(name).size).toBe(0);
    expect(loadSentDms(A).size).toBe(1);
  });

  test.for(['[]', 'null', `{"${A}":5}`, `{"${A}":{"peer":{}}}`, `{"${A}":{"peer":[null,{"id":5}]}}`])(
    'stored as %s are none',
    (stored) => {
      localStorage.setItem('chat_sent_dms_v1', stored);
      expect([...loadSentDms(A).values()].flat()).toEqual([]);
      recordSentDm(A, dm(1));
      expect(loadSentDms(A).get('peer')).toEqual([dm(1)]);
    },
  );
});
