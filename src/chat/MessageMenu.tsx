import Copy from 'lucide-react/icons/copy';
import Flag from 'lucide-react/icons/flag';
import Mail from 'lucide-react/icons/mail';
import RefreshCw from 'lucide-react/icons/refresh-cw';
import Reply from 'lucide-react/icons/reply';
import Send from 'lucide-react/icons/send';
import User from 'lucide-react/icons/user';
import VolumeX from 'lucide-react/icons/volume-x';
import type { LucideIcon } from 'lucide-react';
import { useId, useLayoutEffect, useRef } from 'react';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { classes } from '../ui/classes';
import { Icon } from '../ui/Icon';
import { Modal } from '../ui/Modal';
import { ConfirmRow } from './ConfirmRow';
import type { ChatEvent } from './events';
import './MessageMenu.css';
import { Note, reactionText } from './Note';
import type { Delivery } from './outbox';
import type { ChatPerson } from './people';
import { useSettled } from './settled';

export const CHAT_REACTIONS = ['+', '🔥', '😂', '👀', '🙏', '💜'] as const;

/** Where the pressed note stands on the screen. */
export type MenuAnchor = Pick<DOMRect, 'top' | 'left' | 'right'>;

interface MessageMenuProps {
  note: ChatEvent;
  author: ChatPerson;
  anchor: MenuAnchor;
  mine: boolean;
  delivery: Delivery;
  /** A device without a key can only read. */
  canWrite: boolean;
  /** So does a wallet that cannot pay. */
  canTip: boolean;
  onClose: () => void;
  onReply: () => void;
  onReact: (content: string) => void;
  onDm: () => void;
  onTip: () => void;
  onProfile: () => void;
  onMute: () => void;
  onReport: () => void;
  onCopy: () => void;
  onRetry: () => void;
}

/** What can be done with a note. */
export function MessageMenu(props: MessageMenuProps) {
  const { note, author, anchor, mine, delivery, canWrite, canTip, onClose } = props;
  const t = useT();
  const id = useId();
  const name = author.name ?? t('chat.anon');
  const { vesh } = author;
  return (
    <Modal className="menu-layer" labelledBy={id} onClose={onClose}>
      <Placed anchor={anchor} mine={mine}>
        <h2 className="unseen" id={id}>
          {name}
        </h2>
        {canWrite && (
          <div className="menu-reacts" role="group" aria-label={t('chat.actions.react')}>
            {CHAT_REACTIONS.map((content) => (
              <button key={content} type="button" onClick={() => props.onReact(content)}>
                {reactionText(content)}
              </button>
            ))}
          </div>
        )}
        <div className="menu-note" aria-hidden inert>
          <div className="say">
            <Note note={note} author={mine ? undefined : author} mine={mine} delivery={delivery} />
          </div>
        </div>
        <div className="menu-rows">
          {delivery === 'failed' && <MenuRow icon={RefreshCw} label={t('chat.actions.retry')} onClick={props.onRetry} />}
          {canWrite && <MenuRow icon={Reply} turns label={t('chat.actions.reply')} onClick={props.onReply} />}
          {!mine && vesh && canTip && <MenuRow icon={Send} label={t('chat.actions.sendVesh')} onClick={props.onTip} />}
          {canWrite && !mine && <MenuRow icon={Mail} label={t('chat.dm.start')} onClick={props.onDm} />}
          <MenuRow icon={Copy} label={t('chat.actions.copy')} onClick={props.onCopy} />
          <MenuRow icon={User} label={t('chat.actions.profile')} onClick={props.onProfile} />
          {!mine && (
            <ConfirmRow
              className="menu-row menu-row-bad"
              icon={VolumeX}
              label={t('chat.actions.mute')}
              confirm={t('chat.actions.muteConfirm', { name })}
              onConfirm={props.onMute}
            />
          )}
          {canWrite && !mine && (
            <ConfirmRow
              className="menu-row menu-row-bad"
              icon={Flag}
              label={t('chat.actions.report')}
              confirm={t('chat.actions.reportConfirm')}
              onConfirm={props.onReport}
            />
          )}
        </div>
      </Placed>
    </Modal>
  );
}

function MenuRow(props: { icon: LucideIcon; turns?: boolean; label: string; onClick: () => void }) {
  const { icon, turns = false, label, onClick } = props;
  return (
    <button type="button" className="menu-row" onClick={onClick}>
      <Icon of={icon} turns={turns} />
      <span>{label}</span>
    </button>
  );
}

const EDGE_PX = 10;
const SIDE_PX = 8;
const LEAST_WIDTH_PX = 236;

/** With the note over the pressed one, and wholly on the screen. */
function Placed({ anchor, mine, children }: Pick<MessageMenuProps, 'anchor' | 'mine'> & { children: React.ReactNode }) {
  const stack = useRef<HTMLDivElement>(null);
  useSettled();
  useLayoutEffect(() => {
    const element = stack.current!;
    const height = visualViewport?.height ?? innerHeight;
    const note = element.querySelector<HTMLElement>('.menu-note')!;
    const top = anchor.top - note.offsetTop;
    const lowest = height - element.offsetHeight - EDGE_PX;
    // A person's own notes stand at the end of the line.
    const isRight = mine === (getComputedStyle(element).direction === 'ltr');
    const side = Math.max(SIDE_PX, Math.min(isRight ? innerWidth - anchor.right : anchor.left - 16, innerWidth - LEAST_WIDTH_PX));
    // At the lower edge it grows upwards: a row that asks for the second tap may need two lines.
    if (top > lowest && lowest > EDGE_PX) element.style.bottom = `${innerHeight - height + EDGE_PX}px`;
    else element.style.top = `${Math.max(EDGE_PX, Math.min(top, lowest))}px`;
    element.style[isRight ? 'right' : 'left'] = `${side}px`;
    element.style.maxWidth = `calc(100% - ${side + SIDE_PX}px)`;
  }, [anchor, mine]);
  return (
    <div ref={stack} className={classes('menu', mine && 'menu-mine')} data-diag-private>
      {children}
    </div>
  );
}
