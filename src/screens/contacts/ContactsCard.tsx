import { type FormEvent, useState } from 'react';
import { networkOfAddress } from '../../custody/deviceSeeds';
import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { byName, type Contact, contactByAddress, initials, useContacts } from '../../stores/contacts';
import { isVeshAddress, shortAddress, tidyAddress } from '../../stores/paymentText';
import { useIsAddress } from '../../stores/useIsAddress';
import { Button } from '../../ui/Button';
import { TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Avatar } from '../../ui/Person';
import { Rows } from '../../ui/Rows';
import { EditContact } from './EditContact';

/** The names that this wallet knows. */
export function ContactsCard() {
  const t = useT();
  const contacts = byName(useContacts());
  const [edited, setEdited] = useState<Contact>();
  return (
    <section className="stack" aria-label={t('contactsCard.title')}>
      {contacts.length === 0 ? (
        <p className="note">{t('contactsCard.empty')}</p>
      ) : (
        <Rows>
          {contacts.map((contact) => (
            <ContactRow key={contact.id} contact={contact} onEdit={() => setEdited(contact)} />
          ))}
        </Rows>
      )}
      <AddContact onAddress={(address) => setEdited(contactByAddress(address) ?? { id: '', name: '', address, createdUnix: 0 })} />
      {edited && <EditContact contact={edited} onClose={() => setEdited(undefined)} />}
    </section>
  );
}

function ContactRow({ contact: { name, address, note }, onEdit }: { contact: Contact; onEdit: () => void }) {
  const t = useT();
  return (
    <div className="row" data-diag-private>
      <Avatar>{initials(name)}</Avatar>
      <span>
        {name}
        <small className="code">{shortAddress(address)}</small>
        {note && <small title={note}>{note}</small>}
      </span>
      <LinkButton aria-label={`${t('contactsCard.edit')}: ${name}`} onClick={onEdit}>
        {t('contactsCard.edit')}
      </LinkButton>
    </div>
  );
}

function AddContact({ onAddress }: { onAddress: (address: string) => void }) {
  const t = useT();
  const [form, setForm] = useState<'open' | 'closed'>();
  const [text, setText] = useState('');
  const isAddress = useIsAddress(text, networkOfAddress(text.trim())) ?? isVeshAddress(text);

  function next(event: FormEvent): void {
    event.preventDefault();
    setForm('closed');
    setText('');
    onAddress(text.trim());
  }

  if (form !== 'open') {
    return (
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- the form that had the focus has just become this button
      <Button autoFocus={form === 'closed'} onClick={() => setForm('open')}>
        {t('contactsCard.addContact')}
      </Button>
    );
  }
  return (
    <form className="stack" onSubmit={next}>
      <TextField
        label={t('contactsCard.address')}
        placeholder={t('contactsCard.addressPlaceholder')}
        code
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- it was just asked for
        autoFocus
        valid={isAddress}
        value={text}
        onChange={(typed) => setText(tidyAddress(typed))}
        error={text.trim() && !isAddress && t('send.badAddress')}
      />
      <div className="sheet-keys">
        <Button onClick={() => setForm('closed')}>{t('contactsCard.cancel')}</Button>
        <Button type="submit" kind="primary" disabled={!isAddress}>
          {t('contactsCard.next')}
        </Button>
      </div>
    </form>
  );
}
