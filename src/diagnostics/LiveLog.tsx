import '../i18n/en/diagnostics';
import { useT } from '../i18n/translate';
import type { DiagRecord } from '../platform/eventLog';
import { Button } from '../ui/Button';
import { Select } from '../ui/Select';
import { fieldsText, formatDuration, type LogFilter, timeOfDay } from './logLines';

interface LiveLogProps {
  /** The newest first. */
  shown: readonly DiagRecord[];
  categories: readonly string[];
  filter: LogFilter;
  onFilter: (filter: LogFilter) => void;
  /** The log records nothing. */
  off: boolean;
  paused: boolean;
  onPause: (paused: boolean) => void;
}

export function LiveLog({ shown, categories, filter, onFilter, off, paused, onPause }: LiveLogProps) {
  const t = useT();
  return (
    <div className="stack">
      <div className="diag-filters">
        <Select
          label={t('diagnostics.filterCategory')}
          value={filter.category ?? ''}
          data-diag="diag-filter-cat"
          onChange={(category) => onFilter({ ...filter, category: category || undefined })}
        >
          <option value="">{t('diagnostics.allCategories')}</option>
          {categories.map((category) => (
            <option key={category}>{category}</option>
          ))}
        </Select>
        <Select
          label={t('diagnostics.filterLevel')}
          value={filter.level}
          data-diag="diag-filter-level"
          onChange={(level) => onFilter({ ...filter, level: level as LogFilter['level'] })}
        >
          <option value="all">{t('diagnostics.allLevels')}</option>
          <option value="warn">{t('diagnostics.warnUp')}</option>
          <option value="error">{t('diagnostics.errorsOnly')}</option>
        </Select>
        <input
          className="input"
          type="search"
          aria-label={t('diagnostics.search')}
          placeholder={t('diagnostics.search')}
          value={filter.search}
          data-diag="diag-filter-text"
          onChange={(event) => onFilter({ ...filter, search: event.target.value })}
        />
        <Button data-diag="diag-pause" onClick={() => onPause(!paused)}>
          {t(paused ? 'diagnostics.resume' : 'diagnostics.pause')}
        </Button>
      </div>
      {shown.length === 0 ? (
        <p className="note">{t(off ? 'diagnostics.offNote' : 'diagnostics.empty')}</p>
      ) : (
        // Scrolls by itself, so the keyboard must be able to come here.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        <ol className="diag-lines" tabIndex={0} aria-label={t('diagnostics.live')}>
          {shown.map((record) => (
            <LogLine key={`${record.sid} ${record.seq} ${record.m}`} record={record} />
          ))}
        </ol>
      )}
    </div>
  );
}

function LogLine({ record }: { record: DiagRecord }) {
  const { lvl, cat, ev, dur, aid } = record;
  return (
    <li className={`diag-${lvl}`}>
      {timeOfDay(record)} <b>{`${cat}.${ev}`}</b> {dur !== undefined && `${formatDuration(dur)} `}
      {aid && `[${aid}] `}
      {fieldsText(record)}
    </li>
  );
}
