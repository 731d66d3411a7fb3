import { type ReactNode, useEffect, useState } from 'react';
import '../i18n/en/pages';
import { type MessageKey, useT } from '../i18n/translate';
import { LinkButton } from '../ui/LinkButton';
import { Notice } from '../ui/Notice';
import { Reading } from '../ui/Reading';
import { navigate } from '../ui/route';
import { Scale } from '../ui/Scale';
import { takeFocus } from '../ui/takeFocus';
import './DetailShell.css';
import { ExplorerUnavailableError, ExplorerUnreachableError } from './explorerApi';
import { shortenId } from './format';

interface DetailShellProps {
  title: string;
  /** Whole. */
  id: string;
  error?: unknown;
  /** What it says stands in one column. */
  narrow?: boolean;
  /** Without it, or an error, the page is still loading. */
  children?: ReactNode;
}

/** The frame of the pages about one block, transaction or address. */
export function DetailShell({ title, id, error, narrow = false, children }: DetailShellProps) {
  const t = useT();
  return (
    <main className="page">
      <p>
        <LinkButton data-diag="explorer-back" onClick={() => navigate('/explore')}>
          {t('detailShell.back')}
        </LinkButton>
      </p>
      <div className={children && !narrow ? 'split stack' : 'narrow stack'}>
        <header className="stack stack-close across">
          <p className="label">{title}</p>
          <h1 key={id} className="hash" aria-label={`${title} ${shortenId(id, 13)}`} ref={takeFocus}>
            {shortenId(id, 13)}
          </h1>
          <p className="hex">{id}</p>
        </header>
        {error !== undefined && <Complaint error={error} />}
        {error === undefined && !children && (
          <Reading scale={<Scale />}>
            <p className="status" role="status">
              {t('detailShell.loading')}
            </p>
          </Reading>
        )}
        {children}
      </div>
    </main>
  );
}

/** The failure in its own words; before them, where these say little, what it means. */
function Complaint({ error }: { error: unknown }) {
  const t = useT();
  const meaning = meaningOf(error);
  return (
    <Notice tone="bad" role="alert">
      {meaning && <p>{t(meaning)}</p>}
      <p>
        <bdi>{error instanceof Error ? error.message : String(error)}</bdi>
      </p>
    </Notice>
  );
}

function meaningOf(error: unknown): MessageKey | undefined {
  if (error instanceof ExplorerUnavailableError) return 'dashboardView.unavailableOverTor';
  return error instanceof ExplorerUnreachableError ? 'dashboardView.notResponding' : undefined;
}

/** What the explorer says about one thing. Answers about another one, shown before, are dropped. */
export function useRecord<Found>(ask: (id: string) => Promise<Found>, id: string): { found?: Found; error?: unknown } {
  const [result, setResult] = useState<{ id: string; found?: Found; error?: unknown }>({ id });
  useEffect(() => {
    let isGone = false;
    ask(id).then(
      (found) => isGone || setResult({ id, found }),
      (error: unknown) => isGone || setResult({ id, error }),
    );
    return () => {
      isGone = true;
    };
  }, [ask, id]);
  return result.id === id ? result : {};
}

/** Leads on to another page of the explorer. */
export function HashLink({ to, hash }: { to: 'block' | 'tx'; hash: string }) {
  return (
    <LinkButton data-diag={`explorer-${to}`} onClick={() => navigate(`/explore/${to}/${encodeURIComponent(hash)}`)}>
      <bdi className="code">{shortenId(hash, 12)}</bdi>
    </LinkButton>
  );
}
