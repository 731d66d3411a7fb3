// A row of the settings for people who help: how the wallet is doing, what the log keeps, and the engine's own log.
import { useState } from 'react';
import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import '../../i18n/en/diagnostics';
import { t as translate, useT } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import { formatBlockRate, formatCount, syncRate } from '../../platform/syncRate';
import { useStored } from '../../platform/useStored';
import { desktopServices } from '../../stores/desktopServices';
import { engineLogs } from '../../stores/engineLogs';
import { setEngineDebugLogs } from '../../stores/phoneService';
import { embeddedAvailable, embeddedDebugChosen, setEmbeddedDebug } from '../../connection/phoneServiceSettings';
import { useElapsedSeconds } from '../../ui/displayHooks';
import { Hint } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { navigate } from '../../ui/route';
import { SettingsRow } from '../../ui/Rows';
import './DebugLogsCard.css';
import { diagnosticsRows, diagnosticsText } from './diagnosticsRows';
import { LogParts } from './LogParts';
import { useCopied } from '../../ui/useCopied';
import { VerboseEngineLogs } from './VerboseEngineLogs';

export function DebugLogsCard({ status }: { status: WalletStatus | undefined }) {
  const t = useT();
  const isVerbose = useStored(embeddedDebugChosen);
  /** Undefined until it was asked for. */
  const [engineLog, setEngineLog] = useState<string>();
  useElapsedSeconds(engineLog !== undefined); // so that the facts keep up with the log beside them
  const { copied, copy } = useCopied();
  const hasEngine = embeddedAvailable() || isDesktop();

  function setVerboseLogs(on: boolean): void {
    setEmbeddedDebug(on);
    setEngineDebugLogs(on);
    if (isDesktop()) desktopServices.setEngineLogLevel(on).catch(() => {}); // its log stays as it was
  }
  function copyAll(): void {
    const facts = diagnosticsText(diagnosticsRows(status));
    void copy(`${facts}\n\n${engineLog || '(engine log not shown / not applicable)'}`);
  }

  return (
    <SettingsRow title={t('debugLogsCard.title')} summary={summaryOf(status)}>
      <Snapshot status={status} />
      <div>
        <div className="helpers">
          <LinkButton aria-live="polite" onClick={copyAll}>
            {t(copied ? 'aboutCard.copied' : 'debugLogsCard.copy')}
          </LinkButton>
          <LinkButton data-diag="open-diagnostics" onClick={() => navigate('/diagnostics')}>
            {t('diagnostics.open')}
          </LinkButton>
        </div>
        <Hint>{t('diagnostics.openHint')}</Hint>
      </div>
      <LogParts engine={hasEngine} />
      {hasEngine && (
        <VerboseEngineLogs
          on={isVerbose}
          toggle={setVerboseLogs}
          show={() => void engineLogs().then(setEngineLog)}
          shown={engineLog !== undefined}
          text={engineLog ?? ''}
        />
      )}
    </SettingsRow>
  );
}

function Snapshot({ status }: { status: WalletStatus | undefined }) {
  return (
    <table className="debug-facts">
      <tbody>
        {diagnosticsRows(status).map(([label, value]) => (
          <tr key={label}>
            <th scope="row">{label}</th>
            <td>{value}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function summaryOf(status: WalletStatus | undefined): string {
  const { stalled, lag, blocksPerSec } = syncRate();
  if (!status) return translate('debugLogsCard.normal');
  if (stalled) return translate('debugLogsCard.sumStalled');
  if (lag === 0 && status.synced) return translate('debugLogsCard.sumUpToDate');
  return translate('debugLogsCard.sumBehind', { lag: formatCount(lag), rate: formatBlockRate(blocksPerSec) });
}
