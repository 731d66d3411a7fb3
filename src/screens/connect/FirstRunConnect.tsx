// On a phone that has never been told how to connect.
import { markNodeChoiceMade } from '../../connection/nodeChoice';
import { normalizeServiceAddress } from '../../connection/probing';
import '../../i18n/en/screens';
import { t as text, useT } from '../../i18n/translate';
import { Gate } from '../../ui/Gate';
import { AccentSwatches } from '../../ui/AccentSwatches';
import { LanguageButton } from '../../ui/LanguagePicker';
import { ConnectionWays } from './ConnectionWays';

/**
 * Wraps the shared `ConnectionWays` in a full first-run screen. Unlike the privacy card, it sets
 * no time limit, gives no `on` text, and passes `onDone` to learn when to go on.
 */
export function FirstRunConnect({ onDone }: { onDone: () => void }) {
  const t = useT();
  // The choice is recorded before the caller is told, so that code run by `onDone` already finds
  // it made.
  function finish(): void {
    markNodeChoiceMade();
    onDone();
  }

  return (
    <Gate>
      <LanguageButton compact />
      <header className="stack stack-close">
        <h1 className="title">{t('firstRunConnect.title')}</h1>
        <p className="note">{t('firstRunConnect.intro')}</p>
      </header>
      <section className="stack stack-close">
        <h2 className="label">{t('firstRunConnect.connectEyebrow')}</h2>
        <ConnectionWays
          texts={{
            publicTitle: t('firstRunConnect.publicTitle'),
            publicHint: t('firstRunConnect.publicDesc'),
            torTitle: t('firstRunConnect.torTitle'),
            torHint: t('firstRunConnect.torDesc'),
            customTitle: t('firstRunConnect.customTitle'),
            customHint: t('firstRunConnect.customDesc'),
            placeholder: t('firstRunConnect.placeholderNative'),
            accessToken: t('firstRunConnect.accessToken'),
            connect: t('firstRunConnect.connect'),
            connecting: t('firstRunConnect.connecting'),
            enterAddress: t('firstRunConnect.errEnterAddress'),
            use: t('firstRunConnect.use'),
            phone: t('firstRunConnect.recommended'),
          }}
          nameOf={serviceNameFromUrl}
          onDone={finish}
        />
      </section>
      <section className="stack stack-close">
        <h2 className="label">{t('firstRunConnect.accentEyebrow')}</h2>
        <AccentSwatches />
      </section>
      <p className="note">{t('firstRunConnect.changeLater')}</p>
    </Gate>
  );
}

/** A name for the saved service. */
function serviceNameFromUrl(address: string): string {
  try {
    return new URL(normalizeServiceAddress(address) || address).hostname || text('firstRunConnect.myService');
  } catch {
    // `new URL` throws on what it cannot parse, so the text is cut by hand at the first slash and
    // then at the first colon: "my box:8501/daemon" would give "my box". If nothing is left, the
    // fallback name is used here too.
    return address.split('/')[0]!.split(':')[0] || text('firstRunConnect.myService');
  }
}
