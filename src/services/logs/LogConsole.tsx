/*
 * Shows the log lines of the services, narrowed by service, by issues and by a search text, and
 * lets the reader copy, save or clear them. The lines belong to the caller; only the settings of
 * the view live here, and clearing is handed back through `onClear`. One filtered list feeds the
 * drawing, the count, the copied text and the saved file, so what leaves is what the filters let
 * through. Wallet tokens known at that moment are scrubbed both from the drawn lines and from the
 * exported text. While following is on, the view jumps to the newest line until the reader scrolls
 * up.
 */
import CircleAlert from 'lucide-react/icons/circle-alert';
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { memo, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { knownWalletTokens } from '../../connection/walletRegistry';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { clock } from '../../platform/clock';
import type { ServiceLogLine, ServiceName } from '../../platform/desktopHostMessages';
import { download } from '../../platform/fileExport';
import { scrubWalletTokens } from '../../stores/engineLogs';
import '../../ui/Chips.css';
import { classes } from '../../ui/classes';
import { Filters, SearchField } from '../../ui/Filters';
import { Icon } from '../../ui/Icon';
import { LinkButton } from '../../ui/LinkButton';
import { Select } from '../../ui/Select';
import { useCopied } from '../../ui/useCopied';
import { blocksOf, formatLogText, logLevelOf, logLineKey, shownLines } from './serviceLogLines';

interface LogConsoleProps {
  /** Oldest first. */
  lines: readonly ServiceLogLine[];
  preferredService: ServiceName;
  onClear: () => void;
}

export function LogConsole({ lines, preferredService, onClear }: LogConsoleProps) {
  const t = useT();
  // The preferred service is only the first choice; a later change of the prop doesn't move it.
  const [chosen, setService] = useState<string>(preferredService);
  const [search, setSearch] = useState('');
  const [issuesOnly, setIssuesOnly] = useState(false);
  const [wrap, setWrap] = useState(true);
  const [following, setFollowing] = useState(true);
  const { copied, copy } = useCopied(1_400);

  const services = useMemo(() => [...new Set(lines.map(({ service }) => service))].sort(), [lines]);
  // The choice counts only while at least one line comes from that service. Otherwise this is
  // undefined and the Select falls back to its "all services" option, but `chosen` is kept and
  // applies again as soon as such a line arrives.
  const service = services.find((one) => one === chosen);
  // The memo does more than save work: useFollowing scrolls whenever `shown` is a new array, so an
  // array made at each render would make it jump at each render.
  const shown = useMemo(() => shownLines(lines, { service, issuesOnly, search }), [lines, service, issuesOnly, search]);
  const { view, onScroll } = useFollowing(shown, following, () => setFollowing(false));

  // A function, so the whole text is put together only when it is copied or saved.
  const text = () => scrubWalletTokens(formatLogText(shown), knownWalletTokens());
  function save(): void {
    // Colons are not allowed in file names on Windows: '08:30:05.123Z' becomes '08-30-05-123Z'.
    const time = new Date(clock.now()).toISOString().replace(/[:.]/g, '-');
    download(new File([text()], `vesh-diagnostics-${time}.log`, { type: 'text/plain;charset=utf-8' }));
  }

  return (
    <>
      <Filters>
        <SearchField label={t('serviceLogs.searchAria')} placeholder={t('serviceLogs.findPlaceholder')} value={search} onChange={setSearch} />
        <Select label={t('serviceLogs.serviceAria')} value={service ?? ''} onChange={setService}>
          <option value="">{t('serviceLogs.allServices')}</option>
          {services.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
        <div className="chips">
          <Toggle on={issuesOnly} onClick={() => setIssuesOnly(!issuesOnly)}>
            {t('serviceLogs.issues')}
          </Toggle>
          <Toggle
            on={following}
            title={t(following ? 'serviceLogs.pauseFollow' : 'serviceLogs.followNewest')}
            onClick={() => setFollowing(!following)}
          >
            {t('serviceLogs.follow')}
          </Toggle>
          <Toggle on={wrap} title={t('serviceLogs.wrapTitle')} onClick={() => setWrap(!wrap)}>
            {t('serviceLogs.wrap')}
          </Toggle>
        </div>
        <LinkButton disabled={shown.length === 0} onClick={() => void copy(text())}>
          {t(copied === undefined ? 'serviceLogs.copy' : 'serviceLogs.copied')}
        </LinkButton>
        <LinkButton disabled={shown.length === 0} onClick={save}>
          {t('serviceLogs.save')}
        </LinkButton>
        <LinkButton onClick={onClear}>{t('serviceLogs.clearView')}</LinkButton>
      </Filters>
      {shown.length === 0 ? (
        <p className="log-lines">{t('serviceLogs.noMatching')}</p>
      ) : (
        // Scrolls by itself, so the keyboard must be able to come here.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        <div className={classes('log-lines', !wrap && 'log-unwrapped')} tabIndex={0} ref={view} onScroll={onScroll}>
          {blocksOf(shown).map((block) => (
            <LogBlock key={logLineKey(block[0]!)} lines={block} />
          ))}
        </div>
      )}
      <footer>
        <span>{t('serviceLogs.lines', { n: shown.length.toLocaleString() })}</span>
        <span>{t(following ? 'serviceLogs.followingNewest' : 'serviceLogs.paused')}</span>
      </footer>
    </>
  );
}

interface ToggleProps {
  on: boolean;
  title?: string;
  onClick: () => void;
  children: string;
}

function Toggle({ on, children, ...rest }: ToggleProps) {
  return (
    <button type="button" className="chip" aria-pressed={on} {...rest}>
      {children}
    </button>
  );
}

const MARKS = { error: CircleAlert, warn: TriangleAlert, info: undefined };
/**
 * Made once, since building a formatter costs far more than using it. With 'h23' midnight reads
 * 00, not 24.
 */
const TIME = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' });

/** Nothing of a block is looked at again while its lines are the same, and nothing is drawn of one that is out of view. */
const LogBlock = memo(
  function LogBlock({ lines }: { lines: readonly ServiceLogLine[] }) {
    return (
      <ol>
        {lines.map((line) => (
          <LogLine key={logLineKey(line)} of={line} />
        ))}
      </ol>
    );
  },
  ({ lines: before }, { lines: now }) => before.length === now.length && before.every((line, place) => line === now[place]),
);

/**
 * Compares the line by identity, so a changed line has to come as a new object to be drawn again.
 */
const LogLine = memo(function LogLine({ of: record }: { of: ServiceLogLine }) {
  const level = logLevelOf(record);
  const mark = MARKS[level];
  return (
    <li className={`log-${level}`} title={record.service}>
      <time>{TIME.format(record.at_unix_ms)}</time>
      <span>{mark && <Icon of={mark} />}</span>
      <span>{scrubWalletTokens(record.line, knownWalletTokens())}</span>
    </li>
  );
});

const AT_THE_END_PX = 20;

/** Keeps the newest line in view until the reader scrolls up. */
function useFollowing(shown: readonly ServiceLogLine[], following: boolean, onLeave: () => void) {
  const view = useRef<HTMLDivElement>(null);
  // Where the last jump to the end came to rest. The reader's own scrolling doesn't change it.
  const lastTop = useRef(0);
  const toEnd = () => {
    if (!view.current) return;
    view.current.scrollTop = view.current.scrollHeight;
    // Read back because the browser caps the value: with a content height of 1000 and a view of
    // 300 it ends at 700. Remembering 1000 would make every later position look like a step back.
    lastTop.current = view.current.scrollTop;
  };
  // A layout effect runs before the browser paints, so new lines don't flash up below the edge
  // first. It also jumps to the end when following is switched on again.
  useLayoutEffect(() => {
    if (following) toEnd();
  }, [shown, following]);

  // Lines that come and go move the view too: only a step back is the reader's own.
  function onScroll(): void {
    if (!following || !view.current) return;
    const { scrollTop, scrollHeight, clientHeight } = view.current;
    // With a height of 1000 and a view of 300, a top of 685 leaves 15 and still counts as the end;
    // 680 leaves 20 and doesn't.
    const isAway = scrollHeight - scrollTop - clientHeight >= AT_THE_END_PX;
    // From a last top of 700, going up to 600 ends the following. If the content grows to 1200
    // while the top stays at 700, the distance is 200 but nobody stepped back, so the view moves
    // to the end again.
    if (isAway && scrollTop < lastTop.current) onLeave();
    else if (isAway) toEnd(); // lines turn out higher than they were taken for when they come into view
  }
  return { view, onScroll };
}
