import { beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { selectWallet } from '../connection/walletRegistry';
import { loadTxLabels, setTxLabel, TX_LABEL_MAX, txLabel, useTxLabels } from './txLabels';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);
const OLD_KEY = 'vesh_tx_labels_v1';

beforeEach(() => selectWallet(A));

test('a label is found whatever the case of the txid, on every screen, until it is emptied', async () => {
  const Label = () => useTxLabels().get('ab12');
  const { host } = await renderPage(<Label />);
  await happen(() => setTxLabel('AB12', ' Rent '));
  expect([host.textContent, txLabel('aB12'), txLabel('cd34')]).toEqual(['Rent', 'Rent', '']);
  await happen(() => setTxLabel('ab12', '  '));
  expect(host.textContent).toBe('');
});

test('a long label is cut between two characters', () => {
  setTxLabel('ab12', '🎁'.repeat(200));
  expect(txLabel('ab12')).toBe('🎁'.repeat(TX_LABEL_MAX));
});

test.for(['__proto__', 'constructor'])('a service may call a transaction "%s"', (txid) => {
  expect(txLabel(txid)).toBe('');
  setTxLabel(txid, 'Odd');
  expect(txLabel(txid)).toBe('Odd');
});

test('a label that the device cannot keep is reported, and the former one stays', () => {
  setTxLabel('ab12', 'Rent');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  expect(() => setTxLabel('ab12', 'Food')).toThrow('This device could not save the label.');
  expect(txLabel('ab12')).toBe('Rent');
});

test('labels of the old kind go to the first wallet that asks', () => {
  localStorage.setItem(OLD_KEY, '{"ab12":"Rent"}');
  expect(txLabel('ab12')).toBe('Rent');
  expect(localStorage.getItem(OLD_KEY)).toBeNull();
  selectWallet(B);
  expect(txLabel('ab12')).toBe('');
  selectWallet(A);
  expect(txLabel('ab12')).toBe('Rent');
});

test('labels of the old kind stay where they are while there is no room to move them', () => {
  localStorage.setItem(OLD_KEY, '{"ab12":"Rent"}');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  expect([txLabel('ab12'), txLabel('ab12')]).toEqual(['Rent', 'Rent']);
  expect(localStorage.getItem(OLD_KEY)).toBe('{"ab12":"Rent"}');
});

test.for(['{', '["Rent"]', 'null', '{"ab12":5}'])('stored as %s there are none', (stored) => {
  localStorage.setItem(`${OLD_KEY}_${A}`, stored);
  expect(loadTxLabels().size).toBe(0);
});
