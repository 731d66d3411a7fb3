// Says where the wallet is connected, and opens the ways to connect.
import ChevronDown from 'lucide-react/icons/chevron-down';
import { Suspense, useEffect, useState } from 'react';
import { loadDesktopConfig, useWalletConfig } from '../../connection/desktopConfig';
import '../../i18n/en/start';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import { later } from '../../ui/later';
import { LinkButton } from '../../ui/LinkButton';
import { Opening } from '../../ui/Opening';
import { Pick } from '../../ui/TopLine';
import { connectionLabel } from './connectionLabel';

const ConnectionChooser = later(async () => (await import('./ConnectionChooser')).ConnectionChooser, { ahead: false });

/** `inline`: a word in a sentence. */
export function ConnectionButton({ inline }: { inline?: boolean }) {
  const t = useT();
  const [open, setOpen] = useState(false);
  useWalletConfig();
  const label = useStored(connectionLabel);
  useEffect(() => {
    loadDesktopConfig().catch(() => {}); // the host is asked again when the list opens
  }, []);

  const aria = t('connectionButton.connectionAria', { label });
  // The log learns no name of the user's own service.
  const name = { 'data-diag': 'connection', 'data-diag-private': true };
  const button = { 'aria-label': aria, title: aria, onClick: () => setOpen(true), ...name };
  return (
    <>
      {inline ? (
        <LinkButton {...button}>{label}</LinkButton>
      ) : (
        <Pick quiet icon={ChevronDown} {...button}>
          {label}
        </Pick>
      )}
      {open && (
        <Suspense fallback={<Opening />}>
          <ConnectionChooser label={label} onClose={() => setOpen(false)} />
        </Suspense>
      )}
    </>
  );
}
