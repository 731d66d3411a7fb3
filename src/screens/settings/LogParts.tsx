import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { LOG_PARTS, type LogPart, logPartsOff, setLogPart } from '../../platform/logParts';
import { useStored } from '../../platform/useStored';
import { Switch } from '../../ui/Switch';

const OF_ENGINE: readonly LogPart[] = ['files', 'node', 'libs'];

/** What the log keeps. `engine`: a wallet engine may run on this device, and write into it too. */
export function LogParts({ engine }: { engine: boolean }) {
  const t = useT();
  const partsOff = useStored(logPartsOff);
  const parts = LOG_PARTS.filter((part) => engine || !OF_ENGINE.includes(part));
  return (
    <div role="group" aria-label={t('logParts.title')}>
      <h3>{t('logParts.title')}</h3>
      <p className="note">{t('logParts.hint')}</p>
      {parts.map((part) => (
        <Switch
          key={part}
          label={t(`logParts.${part}`)}
          checked={!partsOff.includes(part)}
          onChange={(on) => setLogPart(part, on)}
        />
      ))}
    </div>
  );
}
