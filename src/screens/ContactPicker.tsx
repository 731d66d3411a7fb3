import { useState } from 'react';
import '../i18n/en/app-settings';
import { useT } from '../i18n/translate';
import { type Contact, initials, listContacts } from '../stores/contacts';
import { shortAddress } from '../stores/links';
import { Empty } from '../ui/Empty';
import { SearchField } from '../ui/Filters';
import { Avatar } from '../ui/Person';
import { RowButton, Rows } from '../ui/Rows';
import { Sheet } from '../ui/Sheet';

interface ContactPickerProps {
  /** Closing it is up to the caller. */
  onPick: (contact: Contact) => void;
  onClose: () => void;
}

export function ContactPicker({ onPick, onClose }: ContactPickerProps) {
  const t = useT();
  const [query, setQuery] = useState('');
  const contacts = listContacts();
  const found = query.trim() ? contacts.filter((contact) => matches(contact, query.toLowerCase())) : contacts;
  return (
    <Sheet title={t('contactPicker.title')} closeLabel={t('contactPicker.close')} onClose={onClose}>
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

const matches = ({ name, address }: Contact, query: string) =>
  name.toLowerCase().includes(query) || address.toLowerCase().includes(query);
