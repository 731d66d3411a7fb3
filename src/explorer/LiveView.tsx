import { type ReactNode, useEffect, useRef, useState } from 'react';
import '../i18n/en/pages';
import { useT } from '../i18n/translate';
import { isOpenNetwork } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { Notice } from '../ui/Notice';

/** The explorer's own web site shows the network in a frame. It would see who looks, so over Tor there is only a notice. */
export function LiveView() {
  const t = useT();
  const site = settings.explorerSite;
  if (!site) return null;
  if (!isOpenNetwork()) return <Notice role="note">{t('dashboardView.liveHiddenOnTor')}</Notice>;
  // A page of the app's own origin could read the keys: it gets no frame.
  if (new URL(site).origin === location.origin) return null;
  return (
    <section className="stack stack-close" aria-label={t('dashboardView.heroAria')}>
      <div className="caption">
        <h2 className="label">{t('dashboardView.heroTitle')}</h2>
        <OutsideLink path="/live">{t('dashboardView.fullView')}</OutsideLink>
      </div>
      <WhenReached>
        <iframe
          title={t('dashboardView.heroTitle')}
          src={`${site}/live?embed=1`}
          loading="lazy"
          referrerPolicy="no-referrer"
          sandbox="allow-scripts allow-same-origin"
          {...WITHOUT_CREDENTIALS}
        />
      </WhenReached>
    </section>
  );
}

/** Browsers load even "lazy" frames from far away, and everything before it would wait. */
function WhenReached({ children }: { children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const [reached, setReached] = useState(false);
  useEffect(() => {
    const watcher = new IntersectionObserver(([entry]) => entry!.isIntersecting && setReached(true), { rootMargin: '100px' });
    watcher.observe(place.current!);
    return () => watcher.disconnect();
  }, []);
  return (
    <div ref={place} className="live-view">
      {reached && children}
    </div>
  );
}

/** Also lets it load where pages and their threads share memory. React writes the attribute only for `true`. */
const WITHOUT_CREDENTIALS = { credentialless: true } as object;

/** To a page of the explorer's web site. */
export function OutsideLink({ path, children }: { path: string; children: ReactNode }) {
  if (!settings.explorerSite) return null;
  return (
    <a className="link" href={settings.explorerSite + path} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}
