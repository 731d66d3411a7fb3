import Check from 'lucide-react/icons/check';
import ChevronRight from 'lucide-react/icons/chevron-right';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { classes } from '../ui/classes';
import '../ui/Flag.css';
import { Icon } from '../ui/Icon';
import { LinkButton } from '../ui/LinkButton';
import { Rows } from '../ui/Rows';
import { ChatSheet } from './ChatSheet';
import { Face, PersonName } from './Face';
import type { ChatPerson } from './people';
import { type ChatRoom, ROOMS } from './rooms';

interface RoomsSheetProps {
  open: string;
  peeked: ReadonlyMap<string, number>;
  mutedCount: number;
  onPick: (room: string) => void;
  onClose: () => void;
  onDms: () => void;
  onMuted: () => void;
  /** Undefined without a key to publish it with. */
  onProfile: (() => void) | undefined;
}

/** Every room there is. */
export function RoomsSheet({ open, peeked, mutedCount, onPick, onClose, onDms, onMuted, onProfile }: RoomsSheetProps) {
  const t = useT();
  const others = [
    { label: t('chat.dm.open'), detail: t('chat.dm.openDetail'), go: onDms },
    ...(onProfile ? [{ label: t('chat.profileTitle'), detail: '', go: onProfile }] : []),
    { label: t('chat.muted.title'), detail: mutedCount || '', go: onMuted },
  ];
  const group = (name: ChatRoom['group'], label: string) => (
    <section className="stack stack-close">
      <h3 className="label">{label}</h3>
      <Rows>
        {ROOMS.filter((room) => room.group === name).map((room) => {
          const news = peeked.get(room.id);
          return (
            <button
              key={room.id}
              type="button"
              className="row"
              aria-current={room.id === open || undefined}
              onClick={() => onPick(room.id)}
            >
              <RoomLabel id={room.id} />
              {news && (
                <span className="value">
                  <em>
                    {news} {t('chat.new')}
                  </em>
                </span>
              )}
              {room.id === open && <Icon of={Check} />}
            </button>
          );
        })}
      </Rows>
    </section>
  );
  return (
    <ChatSheet title={t('chat.rooms.title')} onClose={onClose}>
      <Rows>
        {others.map(({ label, detail, go }) => (
          <button key={label} type="button" className="row" onClick={go}>
            <span>{label}</span>
            {detail && <span className="value">{detail}</span>}
            <Icon of={ChevronRight} turns />
          </button>
        ))}
      </Rows>
      {group('main', t('chat.rooms.main'))}
      {group('lang', t('chat.rooms.languages'))}
    </ChatSheet>
  );
}

/** A room that this app does not know is called by its hashtag. */
export function RoomLabel({ id }: { id: string }) {
  const room = ROOMS.find((one) => one.id === id);
  if (!room) return <span>#{id}</span>;
  return (
    <span>
      <span className={classes('emoji', room.group === 'lang' && 'emoji-flag')} aria-hidden>
        {room.flag}
      </span>{' '}
      <bdi>{room.label}</bdi>
    </span>
  );
}

interface MutedSheetProps {
  people: readonly ChatPerson[];
  onClose: () => void;
  onUnmute: (pubkey: string) => void;
}

export function MutedSheet({ people, onClose, onUnmute }: MutedSheetProps) {
  const t = useT();
  return (
    <ChatSheet title={t('chat.muted.title')} onClose={onClose}>
      {people.length === 0 ? (
        <p>{t('chat.muted.none')}</p>
      ) : (
        <Rows>
          {people.map((person) => (
            <div key={person.pubkey} className="row" data-diag-private>
              <Face person={person} />
              <span>
                <PersonName person={{ ...person, ...(person.firstName && !person.name && { name: person.firstName }) }} />
              </span>
              <LinkButton onClick={() => onUnmute(person.pubkey)}>{t('chat.actions.unmute')}</LinkButton>
            </div>
          ))}
        </Rows>
      )}
      <p className="note">{t('chat.muted.note')}</p>
    </ChatSheet>
  );
}
