// The payment being typed, so that it outlives a reload: one on the device, for a day, and only for its own wallet.
import { sompiText } from '../ledger/amounts';
import { ageMs, clock } from '../platform/clock';
import { fieldsOf, storedValue } from '../platform/storedValue';
import { isStrayKey } from './strayKeys';
import type { WantedPayment } from './unknownSubmits';

export const SEND_DRAFT_TTL_MS = 24 * 3_600_000;

export interface SendDraft {
  to: string;
  amount: string;
  memo: string;
  /** Set by the user. Without it, a payment that is sent again would be taken for another one. */
  fee?: string;
}

interface StoredDraft extends SendDraft {
  /** The wallet that it belongs to. */
  token: string;
  at: number;
}

const stored = storedValue<StoredDraft | undefined>({
  key: 'send_draft_v1',
  read(json) {
    const { token, at, to, amount, memo, fee } = fieldsOf(json);
    if (typeof token !== 'string' || typeof at !== 'number') return undefined;
    const text = (value: unknown) => (typeof value === 'string' ? value : '');
    return { token, at, to: text(to), amount: text(amount), memo: text(memo), ...(typeof fee === 'string' && fee && { fee }) };
  },
});

export function loadSendDraft(token: string | undefined): SendDraft | undefined {
  const draft = stored.get();
  if (!draft || draft.token !== token) return undefined;
  if (ageMs(draft.at) >= SEND_DRAFT_TTL_MS) {
    clearSendDraft();
    return undefined;
  }
  const { to, amount, memo, fee } = draft;
  return isEmpty(draft) ? undefined : { to, amount, memo, ...(fee && { fee }) };
}

export function saveSendDraft(token: string | undefined, { to, amount, memo, fee }: SendDraft): void {
  if (!token) return;
  const draft = { token, at: clock.now(), to: withoutKey(to), amount, memo: withoutKey(memo), ...(fee && { fee }) };
  stored.set(isEmpty(draft) ? undefined : draft);
}

const withoutKey = (text: string) => (isStrayKey(text) ? '' : text);

/** A payment as it would be typed, to the last digit. `rest`: what it still owes, in sompi. */
export function draftOf({ to, amountSompi, feeSompi, memo = '' }: WantedPayment, rest = amountSompi): Required<SendDraft> {
  return { to, amount: rest > 0n ? sompiText(rest) : '', memo, fee: feeSompi ? sompiText(BigInt(feeSompi)) : '' };
}

const isEmpty = ({ to, amount, memo }: SendDraft) => !to && !amount && !memo;

export function forgetSendDraftOf(token: string): void {
  if (stored.get()?.token === token) clearSendDraft();
}

export function clearSendDraft(): void {
  stored.set(undefined);
}
