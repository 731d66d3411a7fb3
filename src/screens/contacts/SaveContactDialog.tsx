import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { contactByAddress, upsertContact } from '../../stores/contacts';
import { useToast } from '../../ui/Toasts';
import { ContactForm } from './ContactForm';

interface SaveContactDialogProps {
  address: string;
  /** For an address that has no name yet. */
  initialName?: string | undefined;
  onClose: () => void;
}

export function SaveContactDialog({ address, initialName = '', onClose }: SaveContactDialogProps) {
  const t = useT();
  const toasts = useToast();
  return (
    <ContactForm
      title={t('saveContactDialog.title')}
      texts="saveContactDialog"
      start={{ name: initialName, ...contactByAddress(address), address }}
      placeholders={{ name: t('saveContactDialog.namePlaceholder'), note: t('saveContactDialog.notePlaceholder') }}
      onSave={(typedName, note) => {
        const { name } = upsertContact(typedName, address, note);
        toasts.show('good', t('saveContactDialog.savedToast', { name }));
      }}
      onClose={onClose}
    >
      <p className="note">{t('saveContactDialog.storedOnDevice')}</p>
    </ContactForm>
  );
}
