import Eye from 'lucide-react/icons/eye';
import Key from 'lucide-react/icons/key-round';
import MapPin from 'lucide-react/icons/map-pin';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { Button } from '../ui/Button';
import { Dialog } from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import './ChatConsent.css';
import { setChatEnabled } from './chatSettings';

const POINTS = [
  { icon: Eye, text: 'chat.consentPublic' },
  { icon: MapPin, text: 'chat.consentIp' },
  { icon: Key, text: 'chat.consentSeparate' },
] as const;

/** What everybody should know before the first connection. */
export function ConsentPoints() {
  const t = useT();
  return (
    <ul className="rows points">
      {POINTS.map(({ icon, text }) => (
        <li key={text} className="row">
          <Icon of={icon} />
          <span>{t(text)}</span>
        </li>
      ))}
    </ul>
  );
}

interface ChatConsentProps {
  onEnable: () => void;
  onClose: () => void;
}

export function ChatConsent({ onEnable, onClose }: ChatConsentProps) {
  const t = useT();
  function enable(): void {
    setChatEnabled(true);
    onEnable();
  }
  return (
    <Dialog
      title={t('chat.consentTitle')}
      onClose={onClose}
      keys={
        <>
          <Button onClick={onClose}>{t('chat.consentLater')}</Button>
          <Button kind="primary" onClick={enable}>
            {t('chat.consentEnable')}
          </Button>
        </>
      }
    >
      <ConsentPoints />
      <p className="note">{t('chat.consentOff')}</p>
    </Dialog>
  );
}
