import { expect, test } from 'vitest';
import { parsePaymentUri } from '../../stores/paymentText';
import { paymentLink } from './paymentLink';

const ADDRESS = `vesh:${'q'.repeat(80)}`;

test.for([
  { amount: '1.5', memo: 'Invoice 1042', link: '?amount=1.5&memo=Invoice+1042' },
  { amount: '', memo: ' 5 & 6 = 11? ', link: '?memo=5+%26+6+%3D+11%3F', read: { memo: '5 & 6 = 11?' } },
  { amount: '0', memo: 'Müller 🙂 100%', link: '?amount=0&memo=M%C3%BCller+%F0%9F%99%82+100%25' },
  { amount: '1.', memo: '', link: '?amount=1', read: { amount: '1' } }, // the payer's wallet ignores "1."
  { amount: '1,234.56', memo: '', link: '?amount=1234.56', read: { amount: '1234.56' } },
  { amount: 'a lot', memo: ' ', link: '', read: {} },
])('asks for "$amount" with "$memo"', ({ link, read, ...request }) => {
  const made = paymentLink(ADDRESS, request);
  expect(made).toBe(ADDRESS + link);
  expect(parsePaymentUri(made)).toEqual({ address: ADDRESS, ...(read ?? request) });
});
