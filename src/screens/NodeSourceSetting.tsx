import { useEffect, useState } from 'react';
import { loadDesktopConfig, setNodeSource } from '../connection/desktopConfig';
import '../i18n/en/app-send';
import { useT } from '../i18n/translate';
import type { WalletConfig } from '../platform/desktopHostMessages';
import { Button } from '../ui/Button';
import { ErrorText } from '../ui/Field';
import { Pair, Pairs } from '../ui/Pairs';
import { useTask } from '../ui/useTask';

const SOURCES = {
  local: 'nodeSourceSetting.sourceLocal',
  custom: 'nodeSourceSetting.sourceCustom',
  remote: 'nodeSourceSetting.sourcePublic',
} as const;

/** Which node the desktop's wallet service reads. */
export function NodeSourceSetting() {
  const t = useT();
  const [config, setConfig] = useState<WalletConfig>();
  const { busy, error, run } = useTask();
  // oxlint-disable-next-line react/exhaustive-deps -- once, on entry
  useEffect(() => void run(async () => setConfig(await loadDesktopConfig())), []);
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
            <Button busy={busy} onClick={() => void run(() => setNodeSource('remote').then(() => location.reload()))}>
              {t(busy ? 'nodeSourceSetting.checking' : 'nodeSourceSetting.usePublic')}
            </Button>
          )}
        </>
      )}
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
