// Takes the place of the wallet when its service cannot be reached, or refuses the wallet.
import { type FormEvent, useState } from 'react';
import { cachedStatus } from '../../connection/statusCache';
import { walletdBase, walletdBearer } from '../../connection/walletdBase';
import '../../i18n/en/additions';
import '../../i18n/en/app-send';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { trimTrailingZeros } from '../../ledger/amounts';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { isPrivateHost } from '../../connection/privateHosts';
import { changeService } from '../../stores/changeService';
import { ensureEmbedded, stopEmbedded } from '../../stores/phoneService';
import { embeddedChosen } from '../../connection/phoneServiceSettings';
import { Button } from '../../ui/Button';
import { ErrorText, TextField } from '../../ui/Field';
import { Notice } from '../../ui/Notice';
import { useTask } from '../../ui/useTask';
import { DesktopEngineDown } from './DesktopEngineDown';

interface WalletdSetupProps {
  /** Of the last request. */
  error: string;
  tokenRejected: boolean;
}

export function WalletdSetup({ error, tokenRejected }: WalletdSetupProps) {
  return isDesktop() ? <DesktopEngineDown requestError={error} tokenRejected={tokenRejected} /> : <ServiceDown reason={error} tokenRejected={tokenRejected} />;
}

function ServiceDown({ reason, tokenRejected }: { reason: string; tokenRejected: boolean }) {
  const t = useT();
  const { busy, error, run } = useTask();
  const balance = cachedStatus()?.balance_tv;
  const reload = () => location.reload();

  async function restartPhone(): Promise<void> {
    await stopEmbedded();
    await ensureEmbedded();
    reload();
  }

  return (
    <main className="page narrow">
      <h1 className="title">{t(tokenRejected ? 'setup.titleTokenRejected' : 'setup.title')}</h1>
      {balance !== undefined && (
        <p>
          {t('setup.lastBalance')} <bdi className="num">{trimTrailingZeros(String(balance))} VESH</bdi>
        </p>
      )}
      <Notice tone="warn">{t('setup.safeOnChain')}</Notice>
      {reason === t('serviceTrust.foreignAddress') ? (
        <ErrorText>{reason}</ErrorText>
      ) : (
        <p className="note">{t(isPhoneApp() ? 'setup.nativeDown' : 'setup.hostedDown')}</p>
      )}
      {error && <ErrorText>{error}</ErrorText>}
      <Button kind="primary" busy={busy} onClick={reload}>
        {t(busy ? 'setup.checking' : 'setup.retry')}
      </Button>
      {embeddedChosen() && (
        <Button disabled={busy} onClick={() => void run(restartPhone)}>
          {t('setup.restartEngine')}
        </Button>
      )}
      <details>
        <summary>{t('setup.advanced')}</summary>
        <OtherService />
      </details>
    </main>
  );
}

function OtherService() {
  const t = useT();
  const [address, setAddress] = useState(walletdBase);
  const { busy, error, run } = useTask();
  function submit(event: FormEvent): void {
    event.preventDefault();
    void run(async () => {
      const bearer = isSameService(address, walletdBase()) ? walletdBearer() : '';
      await changeService({ to: 'own', address, accessToken: bearer });
    });
  }
  return (
    <form className="stack" onSubmit={submit}>
      <p className="note">
        <RichText of="setup.privacyNote" />
      </p>
      <p className="note">{t(isPhoneApp() ? 'setup.nativeTransports' : 'setup.webTransports')}</p>
      <TextField
        label={t('setup.daemonUrl')}
        placeholder={isPhoneApp() ? 'http://192.168.1.20:8501' : 'https://wallet.example'}
        code
        disabled={busy}
        value={address}
        onChange={setAddress}
        error={error}
      />
      <Button type="submit" busy={busy} disabled={!address.trim()}>
        {t(busy ? 'setup.checking' : 'setup.save')}
      </Button>
    </form>
  );
}

/** A credential goes only to the service it was made for. Within one's own network that one may have moved. */
function isSameService(typed: string, base: string): boolean {
  const host = (text: string) => /^(?:[a-z]+:\/\/)?(\[[^\]]*\]|[^:/]+)/i.exec(text.trim())?.[1]?.toLowerCase() ?? '';
  const [to, from] = [host(typed), host(base)];
  return to === from || (isPrivateHost(to) && isPrivateHost(from));
}
