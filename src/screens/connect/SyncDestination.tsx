import { browserWallet } from '../../connection/browserWallet';
import { walletdBase } from '../../connection/walletdBase';
import '../../i18n/en/app-shell';
import '../../i18n/en/app-wallet';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isOnionUrl } from '../../platform/privacyMode';
import { hostOf, settings } from '../../platform/settings';
import { embeddedChosen } from '../../stores/phoneServiceSettings';
import { Notice } from '../../ui/Notice';
import { ConnectionButton } from './ConnectionButton';

/** Where the wallet will read the chain, and who sees what there. */
export function SyncDestination() {
  const t = useT();
  if (browserWallet()?.isOn()) {
    return (
      <Notice>
        <RichText of="syncDestination.browser" /> <ConnectionButton inline />
      </Notice>
    );
  }
  // No other service than this phone learns anything, and a phone is no "computer".
  if (embeddedChosen()) {
    return (
      <Notice>
        {t('connectionButton.introMobile')} <ConnectionButton inline />
      </Notice>
    );
  }
  const place = placeOf(walletdBase());
  const where = 'host' in place ? place.host : t(place.key);
  return (
    <Notice>
      <RichText of="syncDestination.intro" values={{ where }} /> <ConnectionButton inline />
    </Notice>
  );
}

function placeOf(base: string) {
  if (isOnionUrl(base)) return { key: 'syncDestination.tor' } as const;
  if (/127\.0\.0\.1|localhost/.test(base)) return { key: 'syncDestination.thisComputer' } as const;
  const publicHost = hostOf(settings.walletService);
  if (publicHost && base.includes(publicHost)) return { key: 'syncDestination.publicService' } as const;
  try {
    return { host: new URL(base).host };
  } catch {
    return { key: 'syncDestination.chosenService' } as const;
  }
}
