import '../i18n/en/additions-chat';
import '../i18n/en/chat';
import { useT } from '../i18n/translate';
import { useStored } from '../platform/useStored';
import { Button } from '../ui/Button';
import { ConsentPoints } from './ChatConsent';
import { chatEnabled, setChatEnabled } from './chatSettings';

/** Turns the chat off and on again. What it has kept stays. */
export function ChatSetting() {
  const t = useT();
  const on = useStored(chatEnabled);
  return (
    <div className="stack">
      {on ? <p className="note">{t('chatSetting.offNote')}</p> : <ConsentPoints />}
      <Button kind={on ? undefined : 'primary'} onClick={() => setChatEnabled(!on)}>
        {t(on ? 'chatSetting.turnOff' : 'chat.consentEnable')}
      </Button>
    </div>
  );
}
