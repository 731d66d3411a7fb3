import { type ReactNode, useId, useState } from 'react';
import { messageOf } from '../../connection/walletdErrors';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import type { Contact } from '../../stores/contacts';
import { sanitizeText } from '../../stores/paymentText';
import { Address } from '../../ui/Address';
import { Button } from '../../ui/Button';
import { ErrorText, TextField } from '../../ui/Field';
import { Pair, Pairs } from '../../ui/Pairs';
import { Sheet } from '../../ui/Sheet';

interface ContactFormProps {
  title: string;
  /** Whose texts it speaks with. */
  texts: 'editContact' | 'saveContactDialog';
  start: Pick<Contact, 'name' | 'address' | 'note'>;
  placeholders?: { name: string; note: string };
  onSave: (name: string, note: string) => void;
  onClose: () => void;
  /** Below the address. */
  children?: ReactNode;
}

/** Gives an address a name, and a note. */
export function ContactForm({ title, texts, start, placeholders, onSave, onClose, children }: ContactFormProps) {
  const t = useT();
  const formId = useId();
  const [name, setName] = useState(start.name);
  const [note, setNote] = useState(start.note ?? '');
  const [error, setError] = useState('');
  return (
    <Sheet
      scope="contact"
      title={title}
      closeLabel={t(`${texts}.cancel`)}
      onClose={onClose}
      foot={
        <div className="sheet-keys">
          <Button onClick={onClose}>{t(`${texts}.cancel`)}</Button>
          {/* What is left of the name once it is stored: marks that nobody sees are none. */}
          <Button type="submit" form={formId} kind="primary" disabled={!sanitizeText(name)}>
            {t(`${texts}.save`)}
          </Button>
        </div>
      }
    >
      <form
        id={formId}
        className="stack"
        onSubmit={(event) => {
          event.preventDefault();
          try {
            onSave(name, note);
            onClose();
          } catch (failure) {
            setError(messageOf(failure));
          }
        }}
      >
        <TextField
          label={t(`${texts}.name`)}
          placeholder={placeholders?.name}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever comes here wants to type it
          autoFocus
          value={name}
          onChange={setName}
        />
        <TextField
          label={t(`${texts}.note`)}
          placeholder={placeholders?.note}
          value={note}
          onChange={setNote}
        />
        {error && <ErrorText>{error}</ErrorText>}
      </form>
      <Pairs>
        <Pair label={t(`${texts}.address`)} look="block">
          <Address>{start.address}</Address>
        </Pair>
      </Pairs>
      {children}
    </Sheet>
  );
}
