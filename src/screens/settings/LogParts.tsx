import { useReducer } from 'react';
import '../../i18n/en/app-send';
import { useT } from '../../i18n/translate';
import { isLogPartOn, LOG_PARTS, type LogPart, setLogPart } from '../../platform/logParts';
import { Switch } from '../../ui/Switch';

const OF_ENGINE: readonly LogPart[] = ['files', 'node', 'libs'];

/** What the log keeps. `engine`: a wallet engine may run on this device, and write into it too. */
export function LogParts({ engine }: { engine: boolean }) {
  const t = useT();
  const [, redraw] = useReducer((times: number) => times + 1, 0);
  const parts = LOG_PARTS.filter((part) => engine || !OF_ENGINE.includes(part));
  return (
    <div role="group" aria-label={t('logParts.title')}>
      <h3>{t('logParts.title')}</h3>
      <p className="note">{t('logParts.hint')}</p>
      {parts.map((part) => (
        <Switch
          key={part}
          label={t(`logParts.${part}`)}
          checked={isLogPartOn(part)}
          onChange={(on) => {
            setLogPart(part, on);
            redraw();
          }}
        />
      ))}
    </div>
  );
}
