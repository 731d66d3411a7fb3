import { useId, useState } from 'react';
import { networkOfAddress } from '../custody/deviceSeeds';
import '../i18n/en/chat';
import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { isVeshAddress, sanitizeText, tidyAddress } from '../stores/paymentText';
import { useIsAddress } from '../stores/useIsAddress';
import { Button } from '../ui/Button';
import { Hint, TextArea, TextField } from '../ui/Field';
import { LinkButton } from '../ui/LinkButton';
import { ChatSheet } from './ChatSheet';
import { ABOUT_MAX, type ChatProfile, NAME_MAX } from './events';

interface ProfileDialogProps {
  profile: ChatProfile;
  /** Of the wallet in use. */
  myAddress: string | undefined;
  onSave: (profile: ChatProfile) => void;
  /** A post waits for the name: it can go out without one. */
  onSkip: (() => void) | undefined;
  onClose: () => void;
}

/** The own name, bio and address, as everybody sees them. */
export function ProfileDialog({ profile, myAddress, onSave, onSkip, onClose }: ProfileDialogProps) {
  const t = useT();
  const [fields, setFields] = useState({ name: '', vesh: '', about: '', ...profile });
  const change = (name: keyof typeof fields) => (value: string) => setFields((before) => ({ ...before, [name]: value }));
  const address = fields.vesh.trim();
  /** Tips to a mistyped address would be refused, and nobody would see why. */
  const canBePaid = useIsAddress(address, networkOfAddress(address)) ?? isVeshAddress(address);
  const [mistyped, setMistyped] = useState<string>();
  const formId = useId();
  return (
    <ChatSheet
      title={t(onSkip ? 'chat.nameTitle' : 'chat.profileTitle')}
      onClose={onClose}
      foot={
        <>
          <Hint tone="warn">{t('chat.namePermanent')}</Hint>
          <div className="sheet-keys">
            <Button onClick={onSkip ?? onClose}>{t(onSkip ? 'chat.nameSkip' : 'chat.cancel')}</Button>
            <Button type="submit" form={formId} kind="primary" disabled={onSkip && !sanitizeText(fields.name)}>
              {t(onSkip ? 'chat.nameSave' : 'chat.profileSave')}
            </Button>
          </div>
        </>
      }
    >
      <p className="quiet">{t(onSkip ? 'chat.nameWhy' : 'chat.profileWhy')}</p>
      <form
        id={formId}
        className="stack"
        onSubmit={(event) => {
          event.preventDefault();
          if (address && !canBePaid) setMistyped(address);
          else onSave(fields);
        }}
      >
        <TextField
          label={t('chat.nameLabel')}
          placeholder={t('chat.namePlaceholder')}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the post waits for it
          autoFocus={onSkip !== undefined}
          maxLength={NAME_MAX}
          value={fields.name}
          onChange={change('name')}
        />
        <TextArea
          label={t('chat.bioLabel')}
          placeholder={t('chat.bioPlaceholder')}
          maxLength={ABOUT_MAX}
          value={fields.about}
          hint={
            // What is left is not read out with each letter.
            <div aria-live="off">
              <Hint>{t('chat.bioWhy', { n: ABOUT_MAX - fields.about.trim().length })}</Hint>
            </div>
          }
          onChange={change('about')}
        />
        <TextArea
          code
          rows={1}
          label={t('chat.tipAddrLabel')}
          placeholder="vesh:…"
          value={fields.vesh}
          hint={<Hint>{t('chat.tipAddrWhy')}</Hint>}
          error={address === mistyped && t('serverError.badRecipient')}
          onChange={(typed) => change('vesh')(tidyAddress(typed))}
        />
        <p className="helpers">
          {myAddress && myAddress !== address && (
            <LinkButton onClick={() => change('vesh')(myAddress)}>{t('chat.useMyAddress')}</LinkButton>
          )}
          {address && <LinkButton onClick={() => change('vesh')('')}>{t('chat.clearAddress')}</LinkButton>}
        </p>
      </form>
    </ChatSheet>
  );
}
