// Who reads the chain for the wallet.
import '../../i18n/en/app-send';
import '../../i18n/en/app-shell';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { connectionFacts } from './connectionFacts';
import { connectionWay } from './connectionModel';
import { ConnectionWays } from './ConnectionWays';
import { reloadWhenIdle } from './connectTo';

const LIMIT_MS = 20_000;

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
        active={connectionWay(connectionFacts())}
        limitMs={LIMIT_MS}
        nameOf={hostAndPort}
        onDone={() => void reloadWhenIdle()}
      />
    </div>
  );
}

/** A pairing link has secrets behind its "#". */
const hostAndPort = (address: string) => address.replace(/^[a-z+]+:\/\//i, '').split(/[/?#]/)[0]!;
