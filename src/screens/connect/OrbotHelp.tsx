/*
 * Explains how to get Tor working after the onion service could not be reached, with advice that
 * depends on whether the wallet runs as a phone app, on a desktop or in a browser. `inUse` affects
 * only the phone's steps and whether the notice is handed to `bringUp`.
 */
import '../../i18n/en/screens';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isDesktop, isPhoneApp, platformKind } from '../../platform/platformKind';
import { settings } from '../../platform/settings';
import { bringUp } from '../../ui/bringUp';
import { Notice } from '../../ui/Notice';

/** Why the onion service was not reached, and what to do about it here. `inUse`: it comes back by itself, once Tor runs. */
export function OrbotHelp({ inUse = false }: { inUse?: boolean }) {
  // The notice goes to `bringUp` when it answers an attempt the user just made. For a service
  // already in use it appears unasked, so the page is left as it is.
  return (
    <div ref={inUse ? undefined : bringUp}>
      <HelpHere inUse={inUse} />
    </div>
  );
}

/**
 * The browser is what remains once the phone app and the desktop are ruled out.
 */
function HelpHere({ inUse }: { inUse: boolean }) {
  if (isPhoneApp()) return <PhoneHelp inUse={inUse} />;
  return isDesktop() ? <DesktopHelp /> : <BrowserHelp />;
}

function PhoneHelp({ inUse }: { inUse: boolean }) {
  const t = useT();
  const ios = platformKind() === 'ios';
  // If no store address is set for the platform, the link is left out.
  const store = ios ? settings.orbotAppStore : settings.orbotPlayStore;
  const steps = ios
    ? (['orbotHelp.stepInstallIos', 'orbotHelp.stepConnectIos'] as const)
    : (['orbotHelp.stepInstall', 'orbotHelp.stepVpnMode'] as const);
  // The retry step comes last and only after a failed attempt, as a service in use returns without
  // the user's help. An iPhone then lists three steps, or two with `inUse`.
  return (
    <Notice tone="warn" role="alert">
      <b>{t('orbotHelp.nativeTitle')}</b>
      <p>{t('orbotHelp.nativeIntro')}</p>
      <ol>
        {[...steps, ...(inUse ? [] : (['orbotHelp.stepRetry'] as const))].map((step, place) => (
          <li key={step}>
            {place + 1}. <RichText of={step} />
          </li>
        ))}
      </ol>
      {store && (
        <a className="link" href={store} target="_blank" rel="noreferrer">
          {t('orbotHelp.getOrbot')}
        </a>
      )}
    </Notice>
  );
}

function DesktopHelp() {
  const t = useT();
  return (
    <Notice tone="warn" role="alert">
      <b>{t('orbotHelp.desktopTitle')}</b>
      <p>{t('orbotHelp.desktopIntro')}</p>
      <p>
        <RichText of="orbotHelp.desktopPorts" />
      </p>
      <p>
        <RichText of="orbotHelp.desktopOwnNode" />
      </p>
    </Notice>
  );
}

function BrowserHelp() {
  const t = useT();
  return (
    <Notice tone="warn" role="alert">
      <b>{t('orbotHelp.browserTitle')}</b>
      <p>
        <RichText of="orbotHelp.browserIntro" />
      </p>
      {settings.onionService && <p className="hex">{settings.onionService.replace(/\/daemon$/, '')}</p>}
      <p>{t('orbotHelp.browserKeys')}</p>
    </Notice>
  );
}
