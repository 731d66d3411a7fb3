import CheckCheck from 'lucide-react/icons/check-check';
import Check from 'lucide-react/icons/check';
import { type ReactNode, useId, useState } from 'react';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { withoutMarks } from '../stores/paymentText';
import { ErrorText } from '../ui/Field';
import { Icon } from '../ui/Icon';
import type { ChatEvent } from './events';
import { hueStyle, PersonName } from './Face';
import './Note.css';
import { formatChatTime, isEmojiOnly, textDirection, textRuns } from './noteText';
import type { Delivery } from './outbox';
import type { ChatPerson } from './people';
import type { Reactions } from './session';

/** A plain like; other clients write it so, too. */
export const LIKE = '+';
export const reactionText = (content: string) => (content === LIKE ? '👍' : content);

interface NoteProps {
  note: Pick<ChatEvent, 'content' | 'created_at'>;
  /** Above the text; only where a turn of somebody else begins. */
  author?: ChatPerson | undefined;
  /** What is answered. */
  quote?: ReactNode;
  mine: boolean;
  delivery?: Delivery;
  /** The time leads to it, for those who cannot tap the note. */
  hasMenu?: boolean;
  /** Below the text. */
  children?: ReactNode;
}

/** What somebody has said. */
export function Note({ note, author, quote, mine, delivery, hasMenu, children }: NoteProps) {
  const t = useT();
  const id = useId();
  const time = <time dir="auto">{formatChatTime(note.created_at)}</time>; // the message may run the other way
  return (
    <div className="text">
      {author && (
        <button type="button" className="who" style={hueStyle(author)} data-profile={author.pubkey}>
          <PersonName person={author} />
        </button>
      )}
      {quote}
      <p className={isEmojiOnly(note.content) ? 'big' : undefined} dir={textDirection(note.content)}>
        <span id={id}>
          <NoteText text={note.content} />
        </span>
        <span className="stamp">
          {hasMenu ? (
            <button type="button" className="when" aria-haspopup="dialog" aria-describedby={id}>
              {time}
            </button>
          ) : (
            <span className="when">{time}</span>
          )}
          {mine && delivery !== 'failed' && (
            <span className="ticks" {...(delivery && { role: 'img', 'aria-label': t('chat.sending') })}>
              {' '}
              <Icon of={delivery ? Check : CheckCheck} />
            </span>
          )}
        </span>
      </p>
      {delivery === 'failed' && !children && <ErrorText quiet>{t('chat.failedTap')}</ErrorText>}
      {children}
    </div>
  );
}

function NoteText({ text }: { text: string }) {
  return textRuns(text).map((run, place) =>
    run.link ? (
      <a key={place} className="chat-link" href={run.text} target="_blank" rel="noopener noreferrer nofollow ugc">
        {run.text}
      </a>
    ) : (
      run.text
    ),
  );
}

export function NoteReactions({ reactions, me }: { reactions: Reactions; me: string }) {
  return (
    <div className="reacts">
      {[...reactions].map(([content, people]) => (
        <button key={content} type="button" aria-pressed={people.has(me)} data-react={content}>
          <span className="emoji">{reactionText(content)}</span> {people.size}
        </button>
      ))}
    </div>
  );
}

interface QuoteProps {
  author: ChatPerson;
  note: ChatEvent;
}

/** Leads to what it quotes. */
export function Quote({ author, note }: QuoteProps) {
  const t = useT();
  return (
    <button type="button" className="quote" data-quote={note.id}>
      <b dir="auto">{author.name ?? t('chat.anon')}</b>
      <span dir={textDirection(note.content)}>{shortText(note.content)}</span>
    </button>
  );
}

interface HeardProps {
  last: Pick<ChatEvent, 'id' | 'content'> | undefined;
  /** Undefined when the user has said it. */
  author: ChatPerson | undefined;
  /** It has failed, and nothing else says so. */
  failed?: boolean | undefined;
}

/** Tells screen readers what others say from now on. The list itself would tell of earlier notes, too. */
export function Heard({ last, author, failed }: HeardProps) {
  const t = useT();
  const [first, setFirst] = useState(last?.id);
  if (!first && last) setFirst(last.id);
  return (
    // A name that comes after its note is told alone.
    <p className="unseen" role="status" aria-atomic={false} data-diag-private>
      {failed && t('chat.failedTap')}
      {last && author && last.id !== first && (
        <span key={last.id}>
          <b>{author.name ?? t('chat.anon')}</b>: {shortText(last.content)}
        </span>
      )}
    </p>
  );
}

/** More than two lines are never shown. */
export const shortText = (text: string) => withoutMarks(text.slice(0, 300));
