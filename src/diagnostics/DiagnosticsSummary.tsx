import type { ReactNode } from 'react';
import '../i18n/en/diagnostics';
import { useT } from '../i18n/translate';
import { formatCount, SETTLE_MARGIN } from '../platform/syncRate';
import { Pair, Pairs } from '../ui/Pairs';
import { Section } from '../ui/Section';
import { formatDuration } from './logLines';
import type { DiagSummary } from './summary';

const MISSING = '—';
const blocks = (count: number | undefined) => (count === undefined ? MISSING : formatCount(count));

export function DiagnosticsSummary({ summary }: { summary: DiagSummary }) {
  const t = useT();
  const { sync, sends, screens, endpoints, lastErrors, errors, warnings, longTasks, worstLagMs } = summary;
  const { usPerAction = MISSING, usPerLeaf = MISSING } = sync;
  const { fetchMsPerPage: fetch = MISSING, ingestMsPerPage: ingest = MISSING, fetchPct: pct = MISSING } = sync;
  const took = {
    total: formatDuration(sends.lastTotalMs),
    prove: formatDuration(sends.lastProveMs),
    sign: formatDuration(sends.lastSignMs),
  };
  return (
    <>
      <Section label={t('diagnostics.summary')}>
        <Pairs>
          <Pair label={t('diagnostics.syncState')}>{sync.state ?? MISSING}</Pair>
          <Pair label={t('diagnostics.syncSpeed')}>
            {t('diagnostics.bps', { now: sync.bps ?? MISSING, avg: sync.avgBps ?? MISSING })}
          </Pair>
          <Pair label={t('diagnostics.behind')}>
            {t('diagnostics.behindValue', { behind: blocks(sync.behind), lag: blocks(sync.lag), margin: SETTLE_MARGIN })}
          </Pair>
          <Pair label={t('diagnostics.timeToSynced')}>
            <Figures>{formatDuration(sync.timeToSyncedMs)}</Figures>
          </Pair>
          <Pair label={t('diagnostics.decrypt')}>
            <Figures>
              {usPerAction} µs/action · {usPerLeaf} µs/leaf
            </Figures>
          </Pair>
          <Pair label={t('diagnostics.pages')}>{t('diagnostics.pagesValue', { fetch, ingest, pct })}</Pair>
          {sends.n > 0 && (
            <Pair label={t('diagnostics.sends')}>{t('diagnostics.sendsValue', { n: sends.n, ...took })}</Pair>
          )}
          <Pair label={t('diagnostics.errors')}>{t('diagnostics.errorsValue', { errors, warnings })}</Pair>
          <Pair label={t('diagnostics.freezes')}>
            {t('diagnostics.freezesValue', { longtasks: longTasks, lag: formatDuration(worstLagMs) })}
          </Pair>
        </Pairs>
      </Section>
      <Listed title={t('diagnostics.slowestScreens')}>
        {screens.map(({ screen, n, p50, p95, max }) => (
          <Pair key={screen} label={<Figures>{screen}</Figures>}>
            <Figures>{`p50 ${p50} ms · p95 ${p95} ms · max ${max} ms · n=${n}`}</Figures>
          </Pair>
        ))}
      </Listed>
      <Listed title={t('diagnostics.slowestRequests')}>
        {endpoints.map(({ key, n, p50, p95, errors: failed }) => (
          <Pair key={key} label={<Figures>{key}</Figures>}>
            <Figures>{`p50 ${p50} ms · p95 ${p95} ms · n=${n}${failed ? ` · ${failed} err` : ''}`}</Figures>
          </Pair>
        ))}
      </Listed>
      <Listed title={t('diagnostics.lastErrors')}>
        {lastErrors.map(({ t: time, cat, ev, msg }, place) => (
          <Pair key={place} look="block" label={<Figures>{`${time.slice(11, 19)} ${cat}.${ev}`}</Figures>}>
            <Figures>{msg}</Figures>
          </Pair>
        ))}
      </Listed>
    </>
  );
}

/** Names and figures of the log read from left to right in every language. */
function Figures({ children }: { children: ReactNode }) {
  return <bdi dir="ltr">{children}</bdi>;
}

function Listed({ title, children }: { title: string; children: ReactNode[] }) {
  if (children.length === 0) return null;
  return (
    <Section label={title}>
      <Pairs>{children}</Pairs>
    </Section>
  );
}
