// The notes of a room. Only the newest are drawn; earlier ones come when the reader gets to them.
import ArrowDown from 'lucide-react/icons/arrow-down';
import ThumbsUp from 'lucide-react/icons/thumbs-up';
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { Button } from '../ui/Button';
import { classes } from '../ui/classes';
import { Empty } from '../ui/Empty';
import { Icon } from '../ui/Icon';
import { IconButton } from '../ui/IconButton';
import { Lamp } from '../ui/Lamp';
import { LinkButton } from '../ui/LinkButton';
import { type ChatEvent, firstTag } from './events';
import { FaceButton } from './Face';
import { Heard, LIKE, Note, NoteReactions, Quote } from './Note';
import { useNotePresses } from './notePresses';
import { dayLabel } from './noteText';
import type { Delivery } from './outbox';
import type { ChatPerson } from './people';
import './RoomList.css';
import { listRows } from './rowsModel';
import type { ChatSession, Reactions } from './session';
import { useStickyScroll } from './stickyScroll';

const RENDER_WINDOW = 40;
const BLOCK = 20;
/** One is drawn above with each frame of scrolling; more would hold it up. So it begins far ahead of the reader. */
const LOAD_EARLIER_PX = 2_000;
/** With fewer notes left to draw, more are asked for: the relay takes its time, and is not asked twice in a row. */
const ASK_AHEAD = 200;

interface RoomListProps {
  session: ChatSession;
  name: string;
  onMenu: (id: string, bubble: HTMLElement) => void;
  onReply: (id: string) => void;
  onProfile: (pubkey: string) => void;
}

export function RoomList({ session, name, onMenu, onReply, onProfile }: RoomListProps) {
  const t = useT();
  const notes = session.notes();
  const [drawn, setDrawn] = useState({ count: RENDER_WINDOW, newest: notes.at(-1)?.id });
  const scroll = useStickyScroll(session.outbox.posted);
  const isPlaced = useRef(false);

  /** Scrolling draws the list again, too: not all is to be done each time. */
  const version = session.version();

  const newest = notes.at(-1)?.id;
  const [anchor, setAnchor] = useState(newest);
  if (!anchor && newest) setAnchor(newest);
  if (newest !== drawn.newest) {
    // Who reads earlier notes keeps them in view while new ones come.
    const before = notes.findIndex(({ id }) => id === drawn.newest);
    const fresh = scroll.sticks || before < 0 ? 0 : notes.length - 1 - before;
    setDrawn({ count: drawn.count + fresh, newest });
  }
  const blocks = blocksOf(notes, Math.max(0, notes.length - drawn.count), anchor);
  const showsAll = drawn.count >= notes.length;

  /** Once for each opening: to where the unread ones begin. */
  useLayoutEffect(() => {
    if (isPlaced.current || notes.length === 0) return;
    isPlaced.current = true;
    const rule = scroll.list.current?.querySelector('.rule-new');
    if (rule) scroll.bringToTop(rule);
  });
  useEffect(() => {
    if (scroll.sticks && isPlaced.current) session.seeNewest();
    session.askForProfiles();
  }, [session, version, scroll.sticks]);

  function drawEarlier(more: number): void {
    const count = Math.min(drawn.count, notes.length) + more;
    setDrawn({ ...drawn, count });
    if (count + ASK_AHEAD > notes.length) void session.loadEarlier();
  }

  function jumpTo(id: string): void {
    const place = notes.findIndex((note) => note.id === id);
    if (place < 0) return;
    setDrawn(({ count, ...rest }) => ({ ...rest, count: Math.max(count, notes.length - place + RENDER_WINDOW) }));
    // Drawn by then, if it was not.
    requestAnimationFrame(() => requestAnimationFrame(() => scroll.flash(`[data-mid="${CSS.escape(id)}"]`)));
  }

  function tap(id: string, bubble: HTMLElement, target: Element): void {
    const data = (name: string) => target.closest<HTMLElement>(`[data-${name}]`)?.dataset[name];
    const note = session.note(id);
    const [reaction, quote, person] = [data('react'), data('quote'), data('profile')];
    if (reaction !== undefined && note) void session.react(note, reaction);
    else if (quote !== undefined) jumpTo(quote);
    else if (person !== undefined) onProfile(person);
    else if (!target.closest('.chat-link')) onMenu(id, bubble);
  }

  const presses = useNotePresses({ onMenu, onReply, onTap: tap });
  const unseen = session.unseenNotes();
  const last = notes.at(-1);
  return (
    <div
      className="chat-scroll"
      role="group"
      aria-label={name}
      ref={scroll.list}
      onScroll={({ currentTarget }) => {
        scroll.follow();
        if (currentTarget.scrollTop < LOAD_EARLIER_PX && !showsAll) drawEarlier(1);
      }}
      {...presses}
    >
      <Heard
        last={last}
        author={last && last.pubkey !== session.me ? session.people.personOf(last.pubkey) : undefined}
        failed={last && session.outbox.deliveryOf(last.id) === 'failed' && !session.outbox.error && !session.outbox.busy}
      />
      <div className={classes('chat-list', notes.length === 0 && 'chat-top')} data-diag-private>
        {showsAll ? (
          <p className="note">{t('chat.intro')}</p>
        ) : (
          <div>
            <LinkButton onClick={() => drawEarlier(RENDER_WINDOW)}>{t('chat.earlier')}</LinkButton>
          </div>
        )}
        {notes.length === 0 && <NothingHere session={session} />}
        {blocks.map(({ key, from, to }) => (
          <Block key={key} session={session} version={version} before={notes[from - 1]} notes={notes.slice(from, to)} />
        ))}
        {!scroll.sticks && (
          <button type="button" className="latest" aria-label={t('chat.jumpLatest')} title={t('chat.jumpLatest')} onClick={scroll.toBottom}>
            {unseen > 0 && <em data-new={unseen} />}
            <Icon of={ArrowDown} />
          </button>
        )}
      </div>
    </div>
  );
}

/** From `first` on. A note stays in its block, whatever comes at both ends: they are counted from the note `anchor`. */
function blocksOf(notes: readonly ChatEvent[], first: number, anchor: string | undefined) {
  const origin = notes.findIndex(({ id }) => id === anchor);
  const blocks: { key: number; from: number; to: number }[] = [];
  for (let from = first; from < notes.length; ) {
    const key = Math.floor((from - origin) / BLOCK);
    const to = Math.min((key + 1) * BLOCK + origin, notes.length);
    blocks.push({ key, from, to });
    from = to;
  }
  return blocks;
}

interface BlockProps {
  session: ChatSession;
  version: number;
  before: ChatEvent | undefined;
  notes: readonly ChatEvent[];
}

/** Scrolling draws only the first block again. */
const Block = memo(
  function Block({ session, before, notes }: BlockProps) {
    const t = useT();
    const rows = listRows(before ? [before, ...notes] : notes, session.me, session.unreadSince);
    return rows.slice(before ? 1 : 0).map(({ note, newDay, firstOfTurn, firstUnread }) => {
      const parent = session.note(firstTag(note, 'e'));
      return (
        <MessageRow
          key={note.id}
          note={note}
          author={session.people.personOf(note.pubkey)}
          me={session.me}
          canWrite={session.hasSeed}
          delivery={session.outbox.deliveryOf(note.id)}
          day={newDay ? dayLabel(note.created_at, t('chat.today'), t('chat.yesterday')) : undefined}
          firstOfTurn={firstOfTurn}
          firstUnread={firstUnread}
          parent={parent}
          parentAuthor={parent && session.people.personOf(parent.pubkey)}
          reactions={session.reactionsTo(note.id)}
        />
      );
    });
  },
  (one, other) =>
    one.session === other.session &&
    one.version === other.version &&
    one.notes[0] === other.notes[0] &&
    one.notes.length === other.notes.length,
);

interface MessageRowProps {
  note: ChatEvent;
  author: ChatPerson;
  me: string;
  canWrite: boolean;
  delivery: Delivery;
  /** A day begins with it. */
  day: string | undefined;
  firstOfTurn: boolean;
  firstUnread: boolean;
  parent: ChatEvent | undefined;
  parentAuthor: ChatPerson | undefined;
  reactions: Reactions | undefined;
}

/** Drawn again only when something about it has changed. */
const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { note, author, me, canWrite, delivery, day, firstOfTurn, firstUnread, parent, parentAuthor, reactions } = props;
  const t = useT();
  const mine = note.pubkey === me;
  const showsAuthor = firstOfTurn && !mine;
  return (
    <>
      {day && <p className="rule">{day}</p>}
      {firstUnread && (
        <p className="rule rule-new">
          <Lamp />
          {t('chat.newMessages')}
        </p>
      )}
      <article
        className={classes('say', (firstOfTurn || firstUnread) && 'say-first', mine && 'say-mine', delivery && `say-${delivery}`)}
        data-mid={note.id}
      >
        {/* The tab key has enough to pass: it leads where the name does. */}
        {showsAuthor && <FaceButton person={author} tabIndex={-1} />}
        <Note
          note={note}
          author={showsAuthor ? author : undefined}
          quote={parent && parentAuthor && <Quote note={parent} author={parentAuthor} />}
          mine={mine}
          delivery={delivery}
          hasMenu
        >
          {reactions && <NoteReactions reactions={reactions} me={me} />}
        </Note>
        {/* The menu has it first. */}
        {canWrite && !mine && (
          <IconButton className="quick" icon={ThumbsUp} label={t('chat.actions.react')} data-react={LIKE} tabIndex={-1} />
        )}
      </article>
    </>
  );
});

function NothingHere({ session }: { session: ChatSession }) {
  const t = useT();
  const { connection, isCaughtUp } = session;
  if (connection === 'live' && isCaughtUp) {
    return (
      <Empty>
        <p>
          <b>{t('chat.empty')}</b>
        </p>
        <p className="note">{t('chat.emptyHint')}</p>
      </Empty>
    );
  }
  const isLost = connection === 'offline' || connection === 'error';
  const text = isLost ? 'chat.disconnected' : connection === 'blocked' ? 'chat.torBlocked' : 'chat.connecting';
  return (
    <Empty>
      <p>
        <b>{t(text)}</b>
      </p>
      {isLost && (
        <>
          <p className="note">{t('chat.disconnectedHint')}</p>
          <Button onClick={() => session.reconnect()}>{t('chat.tryAgain')}</Button>
        </>
      )}
    </Empty>
  );
}
