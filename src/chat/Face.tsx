import type { ComponentProps, CSSProperties } from 'react';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { classes } from '../ui/classes';
import './Face.css';
import type { ChatPerson } from './people';

type Coloured = Pick<ChatPerson, 'pubkey' | 'hue'>;

export const hueStyle = ({ hue }: Pick<ChatPerson, 'hue'>) => ({ '--hue': hue }) as CSSProperties;

/** The first letters of a person's key, in their colour. */
export function Face({ person, large }: { person: Coloured; large?: boolean }) {
  return (
    <i className={classes('face', large && 'face-large')} style={hueStyle(person)} aria-hidden data-key={person.pubkey.slice(0, 2)} />
  );
}

/** Leads to the person's profile. */
export function FaceButton({ person, ...rest }: { person: ChatPerson } & Pick<ComponentProps<'button'>, 'onClick' | 'tabIndex'>) {
  const t = useT();
  const name = t('chat.profileOf', { name: person.name ?? t('chat.anon') });
  return (
    <button
      type="button"
      className="face"
      style={hueStyle(person)}
      aria-label={name}
      title={person.name}
      data-key={person.pubkey.slice(0, 2)}
      data-profile={person.pubkey}
      {...rest}
    />
  );
}

/** Name and first letters of the key: names can be taken twice. */
export function PersonName({ person }: { person: ChatPerson }) {
  const t = useT();
  return (
    <>
      <b dir="auto">{person.name ?? t('chat.anon')}</b> · <bdi className="code">{person.fingerprint}</bdi>
    </>
  );
}
