import { useState } from 'react';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { type Contact, initials, listContacts } from '../../stores/contacts';
import { shortAddress } from '../../stores/paymentText';
import { Empty } from '../../ui/Empty';
import { SearchField } from '../../ui/Filters';
import { Avatar } from '../../ui/Person';
import { RowButton, Rows } from '../../ui/Rows';
import { Sheet } from '../../ui/Sheet';

interface ContactPickerProps {
  /** Closing it is up to the caller. */
  onPick: (contact: Contact) => void;
  onClose: () => void;
}

export function ContactPicker({ onPick, onClose }: ContactPickerProps) {
  const t = useT();
  const [query, setQuery] = useState('');
  const contacts = listContacts();
  const found = query.trim() ? findContacts(contacts, query.toLowerCase()) : contacts;
  return (
    <Sheet scope="contact-picker" title={t('contactPicker.title')} closeLabel={t('contactPicker.close')} onClose={onClose}>
      {contacts.length === 0 ? (
        <Empty>
          <p>{t('contactPicker.empty')}</p>
        </Empty>
      ) : (
        <div className="stack stack-close">
          <SearchField label={t('contactPicker.searchPlaceholder')} takesFocus value={query} onChange={setQuery} />
          <Rows>
            {found.map((contact) => (
              <RowButton
                key={contact.id}
                title={contact.name}
                detail={shortAddress(contact.address)}
                code
                before={<Avatar>{initials(contact.name)}</Avatar>}
                data-diag-private
                onClick={() => onPick(contact)}
              />
            ))}
          </Rows>
          <p className="note" role="status">
            {found.length === 0 && t('contactPicker.noMatch')}
          </p>
        </div>
      )}
    </Sheet>
  );
}

/** Who is called so comes first: a letter or two are in nearly every address. */
function findContacts(contacts: readonly Contact[], query: string): Contact[] {
  const named = contacts.filter(({ name }) => name.toLowerCase().includes(query));
  const others = contacts.filter((contact) => !named.includes(contact) && contact.address.toLowerCase().includes(query));
  return [...named, ...others];
}
