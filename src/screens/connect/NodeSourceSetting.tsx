/*
 * Shows where the desktop wallet gets its chain data and offers the way back to the public node.
 * On entry it loads the host's config, and the view then follows `useWalletConfig`. If a service
 * other than this computer's is in use, the node settings play no part and a single line names
 * that service.
 */
import { useEffect } from 'react';
import { loadDesktopConfig, useWalletConfig } from '../../connection/desktopConfig';
import { inTime } from '../../connection/inTime';
import { serviceInUse } from '../../connection/serviceInUse';
import '../../i18n/en/app-send';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import { changeService } from '../../stores/changeService';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Pair, Pairs } from '../../ui/Pairs';
import { navigate, screenExists } from '../../ui/route';
import { useTask } from '../../ui/useTask';

/**
 * Keyed by the config's `mode`, so each mode needs an entry here. `as const` keeps the texts as
 * exact keys, which `t` can check.
 */
const SOURCES = {
  local: 'nodeSourceSetting.sourceLocal',
  custom: 'nodeSourceSetting.sourceCustom',
  remote: 'nodeSourceSetting.sourcePublic',
} as const;

/** Which node the desktop's wallet service reads, unless another service does the reading. */
export function NodeSourceSetting() {
  const t = useT();
  // Loading and switching share this one task, so the button is also busy during the first load,
  // and a failure of either shows in the same place.
  const { busy, error, run } = useTask();
  // oxlint-disable-next-line react/exhaustive-deps -- once, on entry
  useEffect(() => void run(() => inTime(loadDesktopConfig())), []);
  const config = useWalletConfig();
  const service = useStored(serviceInUse);
  // Stays below the hooks, since an early return above them would change their order between
  // renders.
  if (service !== 'computer') {
    return (
      <Pairs>
        <Pair label={t('nodeSourceSetting.connectedThrough')}>
          {t(service === 'tor' ? 'connectionButton.labelTor' : 'connectionButton.labelPublicService')}
        </Pair>
      </Pairs>
    );
  }
  // Without a config only an error can appear. In 'remote' mode the button is left out, because
  // the public node is already in use.
  return (
    <div className="stack">
      {config && (
        <>
          <Pairs>
            <Pair label={t('nodeSourceSetting.connectedThrough')}>{t(SOURCES[config.mode])}</Pair>
            <Pair label={t('nodeSourceSetting.grpc')}>{config.node_addr}</Pair>
          </Pairs>
          <p className="note">{t('nodeSourceSetting.intro')}</p>
          {config.mode !== 'remote' && (
            <Button busy={busy} onClick={() => void run(() => changeService({ to: 'computer', node: 'remote' }))}>
              {t(busy ? 'nodeSourceSetting.checking' : 'nodeSourceSetting.usePublic')}
            </Button>
          )}
          {screenExists('/node') && <LinkButton onClick={() => navigate('/node')}>{t('nodeSourceSetting.manageLocal')}</LinkButton>}
        </>
      )}
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
