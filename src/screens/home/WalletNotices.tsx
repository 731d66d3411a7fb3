// What a user should know about where this wallet runs. Each stands in a line of its own and goes when it is dismissed.
import ShieldAlert from 'lucide-react/icons/shield-alert';
import { Fragment, type ReactNode, useEffect, useState } from 'react';
import type { Release } from '../../connection/desktopUpdate';
import { APP_VERSION } from '../../connection/versions';
import '../../i18n/en/start';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { settings } from '../../platform/settings';
import { getStored, setStored } from '../../platform/storage';
import { useStored } from '../../platform/useStored';
import { setUnrestoredAccounts, useUnrestoredAccounts } from '../../stores/unrestoredAccounts';
import { Icon } from '../../ui/Icon';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';

const IOS_DISMISSED = 'ios_install_notice_dismissed';
const UPDATE_DISMISSED = 'desktop_update_dismissed';

export function WalletNotices({ hasWallet }: { hasWallet: boolean | undefined }) {
  return (
    <>
      {hasWallet !== undefined && <IosInstallNotice hasWallet={hasWallet} />}
      <DesktopUpdateNotice />
      <UnrestoredAccountsNotice />
    </>
  );
}

function UnrestoredAccountsNotice() {
  const t = useT();
  const accounts = useUnrestoredAccounts();
  if (accounts.length === 0) return null;
  return (
    <Notice tone="bad" role="alert">
      {t('onboard.accountsNotRestored', { accounts: accounts.map((account) => account + 1).join(', ') })}{' '}
      <LinkButton onClick={() => setUnrestoredAccounts([])}>{t('app.close')}</LinkButton>
    </Notice>
  );
}

/** For the top line, where they move nothing when they come. */
export function TopLineNotices() {
  return (
    <>
      <HostedNotice />
      <DesktopUpdateNotice inTopLine />
    </>
  );
}

function HostedNotice() {
  if (isDesktop() || isPhoneApp() || !settings.downloads) return null;
  return (
    <p className="pick pick-quiet wide-only" role="note">
      <Icon of={ShieldAlert} />
      <span>
        <RichText of="hostedNotice.browserWallet" tags={{ b: <Fragment />, a: <OutsideLink href={settings.downloads} /> }} />
      </span>
    </p>
  );
}

function OutsideLink({ href, children }: { href: string; children?: ReactNode }) {
  return (
    <a className="link" href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}

/** In a narrow window it stands below the top line. */
function DesktopUpdateNotice({ inTopLine = false }) {
  const t = useT();
  const [release, setRelease] = useState<Release>();
  const dismissed = useStored(dismissedUpdate);
  useEffect(() => {
    if (!isDesktop()) return undefined;
    let isGone = false;
    const check = async () => {
      const { checkDesktopUpdate } = await import('../../connection/desktopUpdate');
      const found = await checkDesktopUpdate(APP_VERSION);
      if (!isGone) setRelease(found);
    };
    check().catch(() => {}); // the next start looks again
    return () => {
      isGone = true;
    };
  }, []);
  if (!release || release.version === dismissed) return null;
  const text = t('desktopUpdateNotice.available', { version: release.version, current: APP_VERSION });
  const links = (
    <>
      <OutsideLink href={release.url}>{t('desktopUpdateNotice.download')}</OutsideLink>{' '}
      <LinkButton onClick={() => setStored(UPDATE_DISMISSED, release.version)}>{t('desktopUpdateNotice.later')}</LinkButton>
    </>
  );
  return inTopLine ? (
    <div className="pick pick-quiet wide-only" role="note">
      <Icon of={ShieldAlert} />
      <span title={text}>{text}</span>
      {links}
    </div>
  ) : (
    <Notice tone="warn" role="note" className="narrow-only">
      {text} {links}
    </Notice>
  );
}

const dismissedUpdate = () => getStored(UPDATE_DISMISSED);

/** A copy on the Home Screen has a storage of its own. */
function IosInstallNotice({ hasWallet }: { hasWallet: boolean }) {
  const t = useT();
  const [dismissed, setDismissed] = useState(() => getStored(IOS_DISMISSED) === '1');
  const installed = isStandalone();
  if (dismissed || isDesktop() || isPhoneApp() || !isIosDevice() || installed === hasWallet) return null;
  const dismiss = () => {
    setStored(IOS_DISMISSED, '1');
    setDismissed(true);
  };
  return (
    <Notice tone="warn" role="note">
      {t(installed ? 'iosInstallNotice.installedCopy' : 'iosInstallNotice.beforeInstall')}{' '}
      <LinkButton onClick={dismiss}>{t('iosInstallNotice.gotIt')}</LinkButton>
    </Notice>
  );
}

export function isStandalone(): boolean {
  return 'standalone' in navigator ? navigator.standalone === true : matchMedia('(display-mode: standalone)').matches;
}

export function isIosDevice({ userAgent, maxTouchPoints } = navigator): boolean {
  return /iPhone|iPad|iPod/.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);
}
