// Says where the wallet is connected, and opens the ways to connect.
import { lazy, Suspense, useEffect, useReducer, useState } from 'react';
import { loadDesktopConfig } from '../../connection/desktopConfig';
import '../../i18n/en/app-shell';
import { useT } from '../../i18n/translate';
import { LinkButton } from '../../ui/LinkButton';
import { Pick } from '../../ui/TopLine';
import { connectionFacts } from './connectionFacts';
import { connectionLabel } from './connectionModel';

const ConnectionChooser = lazy(async () => ({ default: (await import('./ConnectionChooser')).ConnectionChooser }));

interface ConnectionButtonProps {
  /** A word in a sentence. */
  inline?: boolean;
  /** Another connection was chosen, and no new page needed for it. */
  onChange?: () => void;
}

export function ConnectionButton({ inline, onChange }: ConnectionButtonProps) {
  const t = useT();
  const [open, setOpen] = useState(false);
  const [, refresh] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    loadDesktopConfig().then(refresh, () => {}); // the host is asked again when the list opens
  }, []);

  const named = connectionLabel(connectionFacts());
  const label = 'name' in named ? named.name : t(named.key);
  const aria = t('connectionButton.connectionAria', { label });
  const button = { 'aria-label': aria, title: aria, onClick: () => setOpen(true) };
  return (
    <>
      {inline ? (
        <LinkButton {...button}>{label}</LinkButton>
      ) : (
        <Pick quiet {...button}>
          {label}
        </Pick>
      )}
      {open && (
        <Suspense>
          <ConnectionChooser label={label} onChange={onChange ?? refresh} onClose={() => setOpen(false)} />
        </Suspense>
      )}
    </>
  );
}
