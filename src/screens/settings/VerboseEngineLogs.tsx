import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { Button } from '../../ui/Button';
import { Switch } from '../../ui/Switch';
import { CopyButton } from '../../ui/CopyButton';
import './VerboseEngineLogs.css';

interface VerboseEngineLogsProps {
  on: boolean;
  toggle: (on: boolean) => void;
  /** Fetches the log anew. */
  show: () => void;
  shown: boolean;
  text: string;
}

export function VerboseEngineLogs({ on, toggle, show, shown, text }: VerboseEngineLogsProps) {
  const t = useT();
  return (
    <div className="stack">
      <Switch label={t('debugLogsCard.verboseLabel')} detail={t('debugLogsCard.verboseHint')} checked={on} onChange={toggle} />
      <Button onClick={show}>{t('debugLogsCard.showLogs')}</Button>
      {shown && !text && <p className="note">{t('debugLogsCard.noLogs')}</p>}
      {shown && text && (
        <div>
          <div className="helpers">
            <CopyButton text={text} labels={[t('debugLogsCard.copy'), t('aboutCard.copied')]} />
          </div>
          {/* Scrolls by itself, so the keyboard must be able to come here. */}
          {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
          <pre className="engine-log" tabIndex={0} aria-label={t('debugLogsCard.showLogs')} data-diag-private>
            {text}
          </pre>
        </div>
      )}
    </div>
  );
}
