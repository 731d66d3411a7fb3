// Newer software for the node and the miners that the desktop host runs.
import { useEffect, useState } from 'react';
import '../../i18n/en/app-shell';
import '../../i18n/en/pages';
import { type MessageKey, useT } from '../../i18n/translate';
import { every } from '../../platform/clock';
import type { ControlConfig } from '../../platform/desktopHostMessages';
import { isDesktop } from '../../platform/platformKind';
import { desktopServices } from '../../stores/desktopServices';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { navigate, screenExists } from '../../ui/route';

const REFRESH_MS = 60_000;

export function UpdateBanners() {
  return (
    <>
      <NodeUpdateBanner />
      <BridgeUpdateBanner />
    </>
  );
}

export function NodeUpdateBanner() {
  return <UpdateBanner to="/node" releaseOf={nodeRelease} title="nodeRunner.updateTitle" note="nodeRunner.updateNote" />;
}

export function BridgeUpdateBanner() {
  return <UpdateBanner to="/mine" releaseOf={bridgeRelease} title="bridgeUpdateNotice.title" note="bridgeUpdateNotice.note" />;
}

/** Undefined without an update, "" for one that has no name. */
type ReleaseOf = (config: ControlConfig) => string | undefined;

const nodeRelease: ReleaseOf = ({ components, vesh_release = '' }) =>
  components.vesh_node && components.vesh_node_update_available ? vesh_release : undefined;
const bridgeRelease: ReleaseOf = ({ components, bridge_release = '' }) =>
  components.bridge_update_available ? bridge_release : undefined;

interface UpdateBannerProps {
  /** The screen that installs it. */
  to: string;
  releaseOf: ReleaseOf;
  title: MessageKey;
  note: MessageKey;
}

/** Whoever comes back to the wallet finds it there at once, and nothing moves. */
const lastFound = new Map<ReleaseOf, string | undefined>();

function UpdateBanner({ to, releaseOf, title, note }: UpdateBannerProps) {
  const t = useT();
  const [release, setRelease] = useState(lastFound.get(releaseOf));
  const isWanted = isDesktop() && screenExists(to);
  useEffect(() => {
    if (!isWanted) return undefined;
    const gone = new AbortController();
    const look = async () => {
      const found = await desktopServices.config().then(releaseOf, () => undefined);
      if (gone.signal.aborted) return;
      lastFound.set(releaseOf, found);
      setRelease(found);
    };
    void every(REFRESH_MS, look, gone.signal);
    return () => gone.abort();
  }, [isWanted, releaseOf]);

  if (release === undefined) return null;
  const version = release || t('nodeRunner.latest');
  return (
    <Notice tone="warn" role="note">
      <b>{t(title)}</b>
      <br />
      {t(note, { release: version })} <LinkButton onClick={() => navigate(to)}>{t('nodeRunner.updateTo', { version })}</LinkButton>
    </Notice>
  );
}
