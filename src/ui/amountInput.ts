// Reads an amount in any common notation. The field keeps the text as typed; what was understood stands below it.
// A guess could pay ten times too much, so what is not clearly one number is no amount.

const DECIMALS = 8;
/** Characters. Links bring amounts too, of any length. */
const LONGEST = 100;

/** Digits with at most one separator, which is the decimal one: 1234.5 and 1,234. */
const PLAIN = /^(?=.?\d)(?<whole>\d*)(?:[.,\u066b](?<decimals>\d*))?$/;
/** Thousands, all set apart by the same mark: 1,234,567.8 or 1.234,5 or 1 234. */
const GROUPED =
  /^(?<whole>[1-9]\d{0,2}([., \u00a0\u2009\u202f'’\u066c])\d{3}(?:\2\d{3})*)(?:(?!\2)[.,\u066b](?<decimals>\d*))?$/;
/** As India groups them: 12,34,567.8. */
const INDIAN = /^(?<whole>[1-9]\d?(?:,\d{2})+,\d{3})(?:\.(?<decimals>\d*))?$/;

/** Plain digits with at most one point and 8 decimals; "" for what is no amount. */
export function normalizeAmountInput(text: string): string {
  if (text.length > LONGEST) return '';
  const typed = text
    .replace(/\p{Cf}/gu, '') // invisible marks that come along when an amount is copied
    .replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (arabic) => String(arabic.charCodeAt(0) % 16))
    .trim()
    .replace(/^vesh\s*|\s*vesh$/i, '');
  if (/^\+?(?:\d+\.?\d*|\.\d+)e[+-]?\d+$/i.test(typed)) return fromExponent(Number(typed));

  const amount = typed
    .replace(/^[+\-−]\s*/, '')
    // A second separator at the end is a slip, or the next digit will show what it means.
    .replace(/([.,\u066b].*)[.,\u066b]$/, '$1');
  const { whole, decimals } = (PLAIN.exec(amount) ?? GROUPED.exec(amount) ?? INDIAN.exec(amount))?.groups ?? {};
  if (whole === undefined) return '';
  const digits = whole.replace(/\D/g, '');
  return decimals === undefined ? digits : `${digits}.${decimals.slice(0, DECIMALS)}`;
}

function fromExponent(amount: number): string {
  return amount < 1e21 ? trimTrailingZeros(amount.toFixed(DECIMALS)) : '';
}

export function trimTrailingZeros(text: string): string {
  return text.includes('.') ? text.replace(/\.?0*$/, '') : text;
}
