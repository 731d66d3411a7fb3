import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { pageLocks, replaceLocks } from '../platform/lock';
import { parseBatchLines } from './batchLines';
import { giveBackOrders, orderPayments, payListOf, takePaid, usePayText } from './payList';

replaceLocks(pageLocks()); // one tab

const TOKEN = 'a'.repeat(32);
const LIST = 'vesh:a, 1\nvesh:b, 2, Rent';

async function open() {
  let type: (text: string) => void = () => {};
  function Field() {
    const [text, setText] = usePayText(TOKEN);
    type = setText;
    return <p>{text}</p>;
  }
  const { host } = await renderPage(<Field />);
  return { shown: () => host.textContent, type: (text: string) => happen(() => type(text)) };
}
const order = () => happen(() => void orderPayments(TOKEN, payListOf(TOKEN), parseBatchLines(payListOf(TOKEN).text)));

test('the field shows what is still to be paid, also when that is what was typed', async () => {
  const { shown, type } = await open();
  await type(LIST);
  await happen(() => vi.waitFor(() => expect([shown(), payListOf(TOKEN).text]).toEqual([LIST, LIST])));
  await order();
  expect(shown()).toBe('');
  await happen(() => giveBackOrders(TOKEN, () => false));
  expect(shown()).toBe(LIST);

  await order();
  await happen(() => payListOf(TOKEN).orders.forEach(({ id }) => takePaid(TOKEN, id, 0n)));
  expect([shown(), payListOf(TOKEN)]).toEqual(['', { text: '', orders: [] }]);
});

test('a key that was pasted there is not stored', async () => {
  const { shown, type } = await open();
  await type(`vesh:a, 1\n${'ab'.repeat(32)}`);
  expect([shown(), payListOf(TOKEN).text]).toEqual([expect.stringContaining('abab'), '']);
});
