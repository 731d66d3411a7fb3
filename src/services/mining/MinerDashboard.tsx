import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { BRIDGE_DASHBOARD_PORT } from '../../platform/ports';
import { isOpenNetwork } from '../../platform/privacyMode';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { Notice } from '../../ui/Notice';
import './MinerDashboard.css';

const ADDRESS = `http://127.0.0.1:${BRIDGE_DASHBOARD_PORT}/`;

/** The page that the bridge itself serves. It loads things from the open internet. */
export function MinerDashboard({ onClose }: { onClose: () => void }) {
  const t = useT();
  return (
    <Dialog
      scope="miner-dashboard"
      title={t('mining.dashboardTitle')}
      onClose={onClose}
      keys={<Button onClick={onClose}>{t('mining.close')}</Button>}
    >
      <p className="code">{ADDRESS}</p>
      {isOpenNetwork() ? (
        <iframe
          className="miner-dashboard"
          title={t('mining.dashboardFrameTitle')}
          src={ADDRESS}
          sandbox="allow-scripts allow-same-origin"
          {...WITHOUT_CREDENTIALS}
        />
      ) : (
        <Notice tone="warn">{t('mining.dashboardHiddenPrivate')}</Notice>
      )}
      <p className="note">{t('mining.dashboardNote')}</p>
    </Dialog>
  );
}

/** React's types don't know it yet. Without it, a page that shares memory with its threads may show no frame. */
const WITHOUT_CREDENTIALS = { credentialless: true } as object;
