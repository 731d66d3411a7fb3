import ChevronRight from 'lucide-react/icons/chevron-right';
import Copy from 'lucide-react/icons/copy';
import VolumeX from 'lucide-react/icons/volume-x';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { shortAddress } from '../stores/paymentText';
import { Hint } from '../ui/Field';
import { Icon } from '../ui/Icon';
import { Rows } from '../ui/Rows';
import { ChatSheet } from './ChatSheet';
import { ConfirmRow } from './ConfirmRow';
import { Face } from './Face';
import type { ChatPerson } from './people';

interface ProfileSheetProps {
  person: ChatPerson;
  canWrite: boolean;
  canTip: boolean;
  onClose: () => void;
  onMute: () => void;
  onTip: () => void;
  onCopyKey: () => void;
  onDm: () => void;
}

/** Who a person says they are, and what can be done about them. */
export function ProfileSheet({ person, canWrite, canTip, onClose, onMute, onTip, onCopyKey, onDm }: ProfileSheetProps) {
  const t = useT();
  const { name, firstName, about, vesh, fingerprint, muted } = person;
  const title = (
    <span className="person" data-diag-private>
      <Face person={person} large />
      <span>
        <span dir="auto">{name ?? t('chat.anon')}</span>
        <br />
        <span className="label">
          · <bdi className="code">{fingerprint}</bdi>
        </span>
      </span>
    </span>
  );
  return (
    <ChatSheet title={title} onClose={onClose}>
      {firstName && name && firstName !== name && <Hint tone="warn">{t('chat.profile.wasKnownAs', { name: firstName })}</Hint>}
      {about && <p dir="auto">{about}</p>}
      <Rows>
        {vesh && canTip && (
          <button type="button" className="row" onClick={onTip}>
            <span>
              {t('chat.actions.sendVesh')}
              <small>
                <span className="code">{shortAddress(vesh)}</span>
              </small>
            </span>
            <span className="value">{t('chat.actions.tipDetail')}</span>
            <Icon of={ChevronRight} turns />
          </button>
        )}
        {canWrite && (
          <button type="button" className="row" onClick={onDm}>
            <span>{t('chat.dm.start')}</span>
            <span className="value">{t('chat.dm.openDetail')}</span>
            <Icon of={ChevronRight} turns />
          </button>
        )}
        <button type="button" className="row" onClick={onCopyKey}>
          <span>{t('chat.profile.copyKey')}</span>
          <Icon of={Copy} />
        </button>
        {muted ? (
          <button type="button" className="row" onClick={onMute}>
            <span>{t('chat.actions.unmute')}</span>
          </button>
        ) : (
          <ConfirmRow
            className="row row-bad"
            icon={VolumeX}
            label={t('chat.actions.mute')}
            confirm={t('chat.actions.muteConfirm', { name: name ?? t('chat.anon') })}
            onConfirm={onMute}
          />
        )}
      </Rows>
      <p className="note">{t('chat.profile.muteNote')}</p>
    </ChatSheet>
  );
}
