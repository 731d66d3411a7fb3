// Reads an amount in any common notation. The field keeps the text as typed; what was understood stands below it.

const DECIMALS = 8;

/** Plain digits with at most one point and 8 decimals; "" for what is no amount. */
export function normalizeAmountInput(text: string): string {
  const typed = text.trim();
  if (/^[+-]?(?:\d+\.?\d*|\.\d+)e[+-]?\d+$/i.test(typed)) return fromExponent(Number(typed));
  const plain = typed
    .replace(/[\u0660-\u0669]/g, (digit) => String(digit.charCodeAt(0) - 0x0660))
    .replace(/[\u06f0-\u06f9]/g, (digit) => String(digit.charCodeAt(0) - 0x06f0))
    .replaceAll('\u066b', '.')
    .replaceAll('\u066c', ',')
    .replace(/[^\d.,]/g, '');
  const at = decimalPlace(plain);
  if (at < 0) return plain.replace(/\D/g, '');
  const decimals = plain.slice(at + 1).replace(/\D/g, '');
  return `${plain.slice(0, at).replace(/\D/g, '')}.${decimals.slice(0, DECIMALS)}`;
}

function fromExponent(amount: number): string {
  if (!Number.isFinite(amount) || amount < 0 || amount >= 1e21) return '';
  return trimTrailingZeros(amount.toFixed(DECIMALS));
}

/** Where the decimal separator stands; -1 when there is none. */
function decimalPlace(plain: string): number {
  const first = plain.search(/[.,]/);
  const last = Math.max(plain.lastIndexOf('.'), plain.lastIndexOf(','));
  if (first === last) return first;
  const separators = plain.replace(/\d/g, '');
  const isMixed = new Set(separators).size > 1;
  if (!isMixed && isGrouped(plain)) return -1;
  // A separator that cannot stand between thousands must not multiply the amount.
  return isMixed && isGrouped(plain.slice(0, last)) ? last : first;
}

/** Thousands, also as India writes them: 1,00,000. */
function isGrouped(digits: string): boolean {
  return /^\d{1,3}(?:(?:,\d{2,3})*,\d{3}|(?:\.\d{2,3})*\.\d{3})$/.test(digits);
}

export function trimTrailingZeros(text: string): string {
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text;
}
