// The list that pays many people, as text: one recipient a line, "address, amount, optional memo".
import { parseSompi, sompiText } from '../ledger/amounts';
import { tidyAddress } from './paymentText';

export interface BatchLine {
  /** Its number in the text, from 1. */
  line: number;
  to: string;
  /** Undefined for what is no amount. */
  amountSompi: bigint | undefined;
  memo: string;
  /** It looks like a comma within a number: 1,5 and 1,234.56 could be an amount, or an amount and a memo. */
  ambiguous: boolean;
}

/** A mail breaks an address that is too long for its lines: the rest, up to the comma, begins the next one. */
const BROKEN_ADDRESS = /^(\w+:\w+)(\r?\n)(\w+ *,.*)$/gm;

/** Lines with neither address nor amount are left out. */
export function parseBatchLines(text: string): BatchLine[] {
  return text
    .replace(BROKEN_ADDRESS, '$1$3$2') // all lines keep their number
    .split(/\r?\n/)
    .map((line, place) => readLine(line, place + 1))
    .filter(({ to, amountSompi }) => to !== '' || amountSompi !== undefined);
}

function readLine(text: string, line: number): BatchLine {
  const [to = '', amount = '', ...memo] = text.split(',');
  const ambiguous = looksLikeDecimals(amount, memo[0]);
  return {
    line,
    to: tidyAddress(to).trim(),
    amountSompi: ambiguous ? undefined : parseSompi(amount),
    memo: memo.join(',').trim(),
    ambiguous,
  };
}

/** Or like a comma between thousands. */
const looksLikeDecimals = (amount: string, next = '') => !amount.includes('.') && /^\s*(?:\d{1,8}|\d{3}\.\d*)\s*$/.test(next);

/** Reads back as the same payment. */
export function batchLineText({ to, amountSompi, memo }: { to: string; amountSompi: bigint; memo: string }): string {
  const amount = sompiText(amountSompi);
  if (!memo) return `${to}, ${amount}`;
  return `${to}, ${looksLikeDecimals(amount, memo.split(',')[0]) ? `${amount}.0` : amount}, ${memo}`;
}
