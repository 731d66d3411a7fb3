/*
 * Offers two ways to connect a phone to this wallet: a QR code with a copyable link, and the
 * access token as text. Both come from the status, and either can be missing without affecting the
 * other. The only state is whether the token is readable, which starts as no on each mount.
 */
import { useState } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { SelfHostStatus } from '../../platform/desktopHostMessages';
import { CopyButton } from '../../ui/CopyButton';
import { Hint } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Pair, Pairs } from '../../ui/Pairs';
import { QrCode } from '../../ui/QrCode';
import { Section } from '../../ui/Section';

/** Says nothing of the token's length. */
const MASK = '•'.repeat(32);

/** The code by which a phone takes this wallet over, and the token for those who type. */
export function PairPhone({ status }: { status: SelfHostStatus }) {
  const t = useT();
  // Affects only what is displayed: the copy button hands over the real token while the mask is
  // still up.
  const [isShown, setShown] = useState(false);
  // A missing token looks the same as a present one while masked. Revealing it shows the
  // unavailable text instead, and there is no copy button.
  const { wallet_pairing_uris, wallet_access_token: token } = status;
  // Only the first link is used. With an empty list it is undefined, and the code, its warning and
  // its copy button are all left out.
  const [link] = wallet_pairing_uris;
  return (
    <Section label={t('selfHost.pairPhone')}>
      <div className="stack hosted" data-diag-private>
        {link && (
          <div className="beside">
            <QrCode text={link} label={t('selfHost.pairingAlt')} />
            <div className="stack stack-close">
              <p>{t('selfHost.pairNote')}</p>
              <Hint tone="warn">{t('selfHost.pairingWarning')}</Hint>
              <span className="helpers">
                <CopyButton text={link} labels={[t('selfHost.copyPairing'), t('selfHost.copied')]} />
              </span>
            </div>
          </div>
        )}
        <Pairs>
          <Pair label={t('selfHost.accessToken')} look="block">
            <span className="hex">{isShown ? (token ?? t('selfHost.unavailable')) : MASK}</span>
            <span className="helpers">
              <LinkButton onClick={() => setShown(!isShown)}>{t(isShown ? 'selfHost.hideToken' : 'selfHost.showToken')}</LinkButton>
              {token && <CopyButton text={token} labels={[t('selfHost.copyToken'), t('selfHost.copied')]} />}
            </span>
          </Pair>
        </Pairs>
      </div>
    </Section>
  );
}
