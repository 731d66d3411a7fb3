import { serviceInUse } from '../../connection/serviceInUse';
import { isLocalWalletd, walletdBase } from '../../connection/walletdBase';
import '../../i18n/en/start';
import { RichText } from '../../i18n/RichText';
import { t as text, useT } from '../../i18n/translate';
import { isPhoneApp } from '../../platform/platformKind';
import { hostOf, settings } from '../../platform/settings';
import { useStored } from '../../platform/useStored';
import { Notice } from '../../ui/Notice';
import { ConnectionButton } from './ConnectionButton';

/** Where the wallet will read the chain, and who sees what there. */
export function SyncDestination() {
  const t = useT();
  const service = useStored(serviceInUse);
  return (
    <Notice>
      {service === 'browser' && <RichText of="syncDestination.browser" />}
      {/* No other service than this phone learns anything, and a phone is no "computer". */}
      {service === 'phone' && t('connectionButton.introMobile')}
      {service !== 'browser' && service !== 'phone' && <RichText of="syncDestination.intro" values={{ where: place() }} />}{' '}
      <ConnectionButton inline />
    </Notice>
  );
}

function place(): string {
  if (serviceInUse() === 'tor') return text('syncDestination.tor');
  if (isLocalWalletd() && !isPhoneApp()) return text('syncDestination.thisComputer');
  const host = hostOf(walletdBase());
  if (host && host === hostOf(settings.walletService)) return text('syncDestination.publicService');
  return host || text('syncDestination.chosenService');
}
