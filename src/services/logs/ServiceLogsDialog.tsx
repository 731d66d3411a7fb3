// The log of one service of the desktop host, as it is written.
import X from 'lucide-react/icons/x';
import { useId } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { ServiceName } from '../../platform/desktopHostMessages';
import '../../ui/Dialog.css';
import { Hint } from '../../ui/Field';
import { IconButton } from '../../ui/IconButton';
import { Modal } from '../../ui/Modal';
import { Status } from '../../ui/Status';
import { LogConsole } from './LogConsole';
import './ServiceLogs.css';
import { useServiceLog } from './useServiceLog';

interface ServiceLogsDialogProps {
  service: ServiceName;
  title: string;
  onClose: () => void;
}

export function ServiceLogsDialog({ service, title, onClose }: ServiceLogsDialogProps) {
  const t = useT();
  const titleId = useId();
  const { lines, isLive, interruption, clear } = useServiceLog(service);
  return (
    <Modal scope="service-logs" className="dialog log" labelledBy={titleId} onClose={onClose}>
      <header>
        <h2 className="title" id={titleId} aria-label={t('serviceLogsDialog.diagnosticsAria', { title })}>
          {title}
        </h2>
        {interruption ? (
          <Status tone="busy">{t('serviceLogsDialog.reconnecting')}</Status>
        ) : (
          <Status tone={isLive ? 'ready' : 'busy'}>{t(isLive ? 'serviceLogsDialog.live' : 'serviceLogsDialog.opening')}</Status>
        )}
        <IconButton icon={X} label={t('serviceLogsDialog.closeLogsAria')} title={t('serviceLogsDialog.closeTitle')} onClick={onClose} />
      </header>
      <div className="log-news" role="status">
        {interruption && <Hint tone="warn">{t('serviceLogsDialog.interrupted', { error: interruption })}</Hint>}
      </div>
      <LogConsole lines={lines} preferredService={service} onClear={clear} />
    </Modal>
  );
}
