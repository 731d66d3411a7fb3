// Who reads the chain for the wallet.
import '../../i18n/en/app-send';
import '../../i18n/en/app-shell';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { ConnectionWays } from './ConnectionWays';
import { hostAndPort } from './serviceName';

/**
 * The longest an attempt may take. The tests hold it to the millisecond: still trying at 19,999
 * ms, given up at 20,000.
 */
const LIMIT_MS = 20_000;

/**
 * Used on phones and in the browser; the desktop gets only a note. `useT` stands above that early
 * return, so the hook order is the same on either path.
 */
export function NetworkPrivacyCard() {
  const t = useT();
  // The host has its own ways to connect.
  if (isDesktop()) {
    return (
      <p className="note">
        <RichText of="networkPrivacyCard.desktopNote" />
      </p>
    );
  }
  // No `onDone` is passed, unlike on the first-run screen: a completed switch here ends in a
  // reload of the page. `limit` carries its own message for an attempt that runs out of time, and
  // `nameOf` names a saved service by host and port. The Tor hint differs between the phone app
  // and the browser.
  return (
    <div className="stack">
      <p className="note">{t('networkPrivacyCard.intro')}</p>
      <ConnectionWays
        texts={{
          publicTitle: t('networkPrivacyCard.publicTitle'),
          publicHint: t('networkPrivacyCard.publicHint'),
          torTitle: t('networkPrivacyCard.torTitle'),
          torHint: t(isPhoneApp() ? 'networkPrivacyCard.torHint' : 'connectionButton.torDescDesktop'),
          customTitle: t('networkPrivacyCard.customTitle'),
          customHint: t('networkPrivacyCard.customHint'),
          placeholder: t('networkPrivacyCard.addrPlaceholder'),
          accessToken: t('networkPrivacyCard.accessTokenPlaceholder'),
          connect: t('networkPrivacyCard.connect'),
          connecting: t('networkPrivacyCard.connecting'),
          enterAddress: t('networkPrivacyCard.enterAddress'),
          use: t('networkPrivacyCard.use'),
          phone: t('networkPrivacyCard.use'),
          on: t('networkPrivacyCard.on'),
        }}
        limit={{ ms: LIMIT_MS, error: t('networkPrivacyCard.timedOut') }}
        nameOf={hostAndPort}
      />
    </div>
  );
}
