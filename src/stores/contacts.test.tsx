import { beforeEach, describe, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { selectWallet } from '../connection/walletRegistry';
import {
  type Contact,
  contactByAddress,
  contactName,
  initials,
  listContacts,
  loadContacts,
  REMOVED_CONTACTS_MAX,
  removeContact,
  updateContact,
  upsertContact,
  useContacts,
} from './contacts';

const A = 'a'.repeat(32);
const B = 'b'.repeat(32);

beforeEach(() => selectWallet(A));

const names = (contacts: readonly Contact[]) => contacts.map(({ name }) => name);

test('an address has one name, however it is written', () => {
  const first = upsertContact('Marta', ' vesh:QQ1 ', 'From the market');
  const renamed = upsertContact('Marta\u202e  Keller\n', 'VESH:qq1');
  expect(renamed).toEqual({ ...first, address: 'vesh:QQ1', name: 'Marta Keller', note: 'From the market' });
  expect(loadContacts()).toEqual([renamed]);
  expect(contactName('vesh:qq1 ', 'nobody')).toBe('Marta Keller');
  expect(contactName('vesh:qq2', 'nobody')).toBe('nobody');
  expect(contactByAddress(' ')).toBeUndefined();
});

test('changing a contact leaves what is not named, and an emptied note goes', () => {
  const { id } = upsertContact('Marta', 'vesh:qq1', 'From the market');
  upsertContact('Ben', 'vesh:qq2');
  updateContact(id, { address: ' vesh:qq3 ' });
  expect(loadContacts()[0]).toMatchObject({ id, name: 'Marta', address: 'vesh:qq3', note: 'From the market' });
  updateContact(id, { note: ' \u200b' });
  expect(loadContacts()[0]).not.toHaveProperty('note');
  expect(names(loadContacts())).toEqual(['Marta', 'Ben']);
});

test('the list goes by name, capitals and accents aside, and each wallet has its own', () => {
  ['zoe', 'Émile', 'eva', 'Ada'].forEach((name, place) => upsertContact(name, `vesh:qq${place}`));
  expect(names(listContacts())).toEqual(['Ada', 'Émile', 'eva', 'zoe']);
  selectWallet(B);
  expect(listContacts()).toEqual([]);
});

describe('a removed contact', () => {
  test('stays away when another tab writes the old list back', () => {
    const { id } = upsertContact('Marta', 'vesh:qq1');
    const old = localStorage.getItem(`contacts_${A}`)!;
    removeContact(id);
    localStorage.setItem(`contacts_${A}`, old);
    expect(loadContacts()).toEqual([]);
    expect(upsertContact('Marta', 'vesh:qq1').id).not.toBe(id);
    expect(names(loadContacts())).toEqual(['Marta']);
  });

  test('is remembered until many others were removed', () => {
    for (let n = 0; n <= REMOVED_CONTACTS_MAX; n += 1) removeContact(`id-${n}`);
    removeContact('id-7');
    const remembered = JSON.parse(localStorage.getItem(`contacts_removed_${A}`)!) as string[];
    expect(remembered).toHaveLength(REMOVED_CONTACTS_MAX);
    expect([remembered[0], remembered.at(-1)]).toEqual(['id-1', 'id-7']);
  });
});

test('screens follow every change, and so does who listens to the window', async () => {
  const heard = vi.fn<() => void>();
  addEventListener('contacts-changed', heard);
  const Names = () => names(useContacts()).join(', ');
  const { host } = await renderPage(<Names />);
  await happen(() => upsertContact('Marta', 'vesh:qq1'));
  await happen(() => upsertContact('Ben', 'vesh:qq2'));
  expect(host.textContent).toBe('Marta, Ben');
  await happen(() => removeContact(loadContacts()[0]!.id));
  expect(host.textContent).toBe('Ben');
  removeEventListener('contacts-changed', heard);
  expect(heard).toHaveBeenCalledTimes(3);
});

test.for(['{', '{}', '[null, 5, {"id":"1","name":"No address"}]'])('stored as %s there are none', (stored) => {
  localStorage.setItem(`contacts_${A}`, stored);
  localStorage.setItem(`contacts_removed_${A}`, stored);
  expect(loadContacts()).toEqual([]);
});

test.for([
  ['marta de keller', 'MD'],
  ['  ', '?'],
  ['𝒜da', '𝒜'],
] as const)('the initials of "%s" are %s', ([name, letters]) => {
  expect(initials(name)).toBe(letters);
});
