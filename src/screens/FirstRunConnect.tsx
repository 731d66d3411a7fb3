// On a phone that has never been told how to connect.
import { type FormEvent, useState } from 'react';
import { markNodeChoiceMade } from '../connection/nodeChoice';
import { connectWalletd, normalizeServiceAddress } from '../connection/probing';
import { setWalletdBase, setWalletdBearer } from '../connection/walletdBase';
import '../i18n/en/screens';
import { t as text, useT } from '../i18n/translate';
import { settings } from '../platform/settings';
import { accessTokenFieldShown } from '../stores/accessTokenField';
import {
  embeddedAvailable,
  ensureEmbedded,
  type FastSyncSetting,
  setEmbeddedBackupNode,
  setEmbeddedChosen,
} from '../stores/phoneService';
import { walletdProfiles } from '../stores/profiles';
import { Button } from '../ui/Button';
import { ErrorText, TextField } from '../ui/Field';
import { Gate } from '../ui/Gate';
import { LanguageButton } from '../ui/LanguagePicker';
import { Rows } from '../ui/Rows';
import { AccentSwatches } from './AppearanceCard';
import { ConnectionOption } from './ConnectionOption';
import { OrbotHelp } from './OrbotHelp';
import { RunOnPhoneOption } from './RunOnPhoneOption';

const TOR_TEST_MS = 20_000;

type Way = 'phone' | 'tor' | 'custom';

export function FirstRunConnect({ onDone }: { onDone: () => void }) {
  const t = useT();
  const [busy, setBusy] = useState<Way>();
  const [error, setError] = useState('');
  const [torHelp, setTorHelp] = useState(false);
  const [ownOpen, setOwnOpen] = useState(false);

  function finish(): void {
    markNodeChoiceMade();
    onDone();
  }

  async function attempt(way: Way, connect: () => Promise<void>, onFailure: (failure: unknown) => void): Promise<void> {
    setError('');
    setTorHelp(false);
    setBusy(way);
    try {
      await connect();
      finish();
    } catch (failure) {
      onFailure(failure);
      setBusy(undefined);
    }
  }

  function runOnPhone(node: string, tor: boolean, backupNode: string, fastSync: FastSyncSetting): void {
    const start = async () => {
      setEmbeddedBackupNode(backupNode);
      const url = await ensureEmbedded(node, tor, true, fastSync);
      setEmbeddedChosen(true);
      use(url);
    };
    void attempt('phone', start, (failure) => {
      setEmbeddedChosen(false);
      setError((failure instanceof Error && failure.message) || t('firstRunConnect.errEngine'));
    });
  }

  const overTor = () =>
    attempt(
      'tor',
      async () => use(await connectWalletd(settings.onionService, '', TOR_TEST_MS)),
      () => setTorHelp(true),
    );

  const toOwnService = (address: string, token: string) =>
    attempt(
      'custom',
      async () => {
        const url = await connectWalletd(address, token);
        use(url, token);
        walletdProfiles.save(serviceNameFromUrl(address), url, token || undefined);
      },
      (failure) => setError((failure as Error).message),
    );

  return (
    <Gate>
      <LanguageButton compact />
      <header className="stack stack-close">
        <h1 className="title">{t('firstRunConnect.title')}</h1>
        <p className="note">{t('firstRunConnect.intro')}</p>
      </header>
      <section className="stack stack-close">
        <h2 className="label">{t('firstRunConnect.connectEyebrow')}</h2>
        <Rows>
          {embeddedAvailable() && (
            <RunOnPhoneOption
              busy={busy !== undefined}
              starting={busy === 'phone'}
              tag={t('firstRunConnect.recommended')}
              onStart={runOnPhone}
            />
          )}
          {settings.walletService && (
            <ConnectionOption
              title={t('firstRunConnect.publicTitle')}
              text={t('firstRunConnect.publicDesc')}
              tag={t('firstRunConnect.use')}
              disabled={busy !== undefined}
              onClick={() => {
                use('');
                finish();
              }}
            />
          )}
          {settings.onionService && (
            <ConnectionOption
              title={t('firstRunConnect.torTitle')}
              text={t('firstRunConnect.torDesc')}
              tag={t(busy === 'tor' ? 'firstRunConnect.connecting' : 'firstRunConnect.use')}
              disabled={busy !== undefined}
              onClick={() => void overTor()}
            />
          )}
          <div>
            <ConnectionOption
              title={t('firstRunConnect.customTitle')}
              text={t('firstRunConnect.customDesc')}
              tag={undefined}
              open={ownOpen}
              disabled={busy !== undefined}
              onClick={() => {
                setError('');
                setOwnOpen(!ownOpen);
              }}
            />
            {ownOpen && <OwnService busy={busy === 'custom'} onError={setError} onConnect={toOwnService} />}
          </div>
        </Rows>
      </section>
      {error && <ErrorText>{error}</ErrorText>}
      {torHelp && <OrbotHelp />}
      <section className="stack stack-close">
        <h2 className="label">{t('firstRunConnect.accentEyebrow')}</h2>
        <AccentSwatches disabled={busy !== undefined} />
      </section>
      <p className="note">{t('firstRunConnect.changeLater')}</p>
    </Gate>
  );
}

function use(url: string, bearer = ''): void {
  setWalletdBase(url);
  setWalletdBearer(bearer);
}

interface OwnServiceProps {
  busy: boolean;
  onError: (error: string) => void;
  onConnect: (address: string, token: string) => Promise<void>;
}

function OwnService({ busy, onError, onConnect }: OwnServiceProps) {
  const t = useT();
  const [address, setAddress] = useState('');
  const [token, setToken] = useState('');
  function submit(event: FormEvent): void {
    event.preventDefault();
    if (address.trim()) void onConnect(address.trim(), token.trim());
    else onError(t('firstRunConnect.errEnterAddress'));
  }
  return (
    <form className="row-body" onSubmit={submit}>
      <TextField
        label={t('firstRunConnect.customTitle')}
        placeholder={t('firstRunConnect.placeholderNative')}
        code
        disabled={busy}
        value={address}
        onChange={setAddress}
      />
      {accessTokenFieldShown() && (
        <TextField label={t('firstRunConnect.accessToken')} code disabled={busy} value={token} onChange={setToken} />
      )}
      <Button type="submit" kind="primary" busy={busy}>
        {t(busy ? 'firstRunConnect.connecting' : 'firstRunConnect.connect')}
      </Button>
    </form>
  );
}

/** A name for the saved service. */
export function serviceNameFromUrl(address: string): string {
  try {
    return new URL(normalizeServiceAddress(address) || address).hostname || text('firstRunConnect.myService');
  } catch {
    return address.split('/')[0]!.split(':')[0] || text('firstRunConnect.myService');
  }
}
