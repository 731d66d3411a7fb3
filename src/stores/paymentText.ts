// The texts that payments are made of: addresses, payment links, memos. Anyone can write them.

/** Of a memo, in bytes of UTF-8. */
export const MEMO_MAX_BYTES = 512;

const BECH32 = '[02-9ac-hj-np-z]';
const VESH_ADDRESS = new RegExp(`^(?:vesh|torvane)(?:test|sim|dev)?:${BECH32}{60,80}$`);
const KASPA_ADDRESS = new RegExp(`^kaspa(?:test|sim|dev)?:${BECH32}{50,80}$`);

export function isVeshAddress(text: string): boolean {
  return VESH_ADDRESS.test(text.trim());
}

export function isKaspaAddress(text: string): boolean {
  return KASPA_ADDRESS.test(text.trim());
}

/**
 * An address as it is paid, however it came: mails break it into lines, scanners give capitals, and marks that nobody sees
 * come along. Any other text stays as it is.
 */
export function tidyAddress(text: string): string {
  const address = text.replace(/[\s\p{Cf}]/gu, '').toLowerCase();
  return isVeshAddress(address) ? address : text;
}

export interface PaymentUri {
  /** It may be none. */
  address: string;
  /** Whole coins. */
  amount?: string;
  memo?: string;
  label?: string;
}

export function parsePaymentUri(text: string): PaymentUri {
  const [address = '', ...rest] = text.trim().split('?');
  const asked = new URLSearchParams(rest.join('?'));
  const amount = asked.get('amount') ?? '';
  const [memo, label] = [sanitizeText(asked.get('memo') ?? ''), sanitizeText(asked.get('label') ?? '')];
  return {
    address: tidyAddress(address).trim(),
    ...(/^\d*\.?\d+$/.test(amount) && { amount }),
    ...(memo && { memo }),
    ...(label && { label }),
  };
}

/** Takes out what could make a text look like another one: marks that nobody sees, turned directions, line breaks. */
export function sanitizeText(text: string): string {
  return withoutMarks(text)
    .replace(/[\u200C\u200D]/g, '')
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim();
}

/** Without the marks that hide in a text or turn it around. Those that join letters and emoji stay: they are part of words. */
export const withoutMarks = (text: string) => text.replace(/[\u200B\u200E\u200F\u202A-\u202E\u2066-\u2069\uFEFF\u061C]/g, '');

/** As many whole characters as fit. */
export function truncateUtf8(text: string, maxBytes: number): string {
  // Of a character that does not fit whole, nothing is read.
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(maxBytes));
  return text.slice(0, read);
}

/** Its beginning and its end, where a whole address has no room. */
export function shortAddress(address: string): string {
  const isLong = address.replace(/^(?:vesh|torvane)(?:test)?:/, '').length > 20;
  return isLong ? `${address.slice(0, 16)}…${address.slice(-6)}` : address;
}
