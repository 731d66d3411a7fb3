import { type FormEvent, lazy, Suspense, useEffect, useState } from 'react';
import { whileSwitchingChainSource } from '../../connection/chainSwitch';
import { loadDesktopConfig, setNodeSource } from '../../connection/desktopConfig';
import { parsePairingLink } from '../../connection/pairingLink';
import '../../i18n/en/app-shell';
import { useT } from '../../i18n/translate';
import { clock, every } from '../../platform/clock';
import { callHost } from '../../platform/desktopHost';
import { isDesktop, isPhoneApp } from '../../platform/platformKind';
import { LOCAL_NODE_RPC_ADDR, NODE_ADDR_PLACEHOLDER } from '../../platform/ports';
import { settings } from '../../platform/settings';
import { accessTokenFieldShown } from '../../stores/accessTokenField';
import { embeddedAvailable } from '../../stores/phoneServiceSettings';
import { type ConnectionProfile, nodeProfiles, walletdProfiles } from '../../stores/profiles';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { ErrorText, TextField } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Rows } from '../../ui/Rows';
import { connectionFacts } from './connectionFacts';
import { isPublicService, matchedProfile } from './connectionModel';
import { ConnectionOption } from './ConnectionOption';
import { connectFar, connectPhone, connectService, type PhoneChoice, reloadWhenIdle } from './connectTo';
import { OrbotHelp } from './OrbotHelp';
import { RunOnPhoneOption } from './RunOnPhoneOption';

const QrScanner = lazy(async () => ({ default: (await import('../../ui/QrScanner')).QrScanner }));

interface ConnectionChooserProps {
  label: string;
  onChange: () => void;
  onClose: () => void;
}

export function ConnectionChooser({ label, onChange, onClose }: ConnectionChooserProps) {
  const t = useT();
  const desktop = isDesktop();
  const [busy, setBusy] = useState('');
  const [error, setError] = useState('');
  const [torHelp, setTorHelp] = useState(false);
  const [scanning, setScanning] = useState(false);
  const facts = connectionFacts();
  const { config, onion, onPhone, inBrowser, profiles } = facts;
  const isPublic = isPublicService(facts) && !inBrowser;
  const isOwnHost = !onion && !isPublic;
  const store = desktop ? nodeProfiles : walletdProfiles;

  useEffect(() => {
    loadDesktopConfig().then(onChange, () => {});
    // oxlint-disable-next-line react/exhaustive-deps -- once, on opening
  }, []);

  /** One thing at a time; the list cannot be closed meanwhile. */
  async function attempt(name: string, work: () => Promise<unknown>, onFailure = showError): Promise<void> {
    setError('');
    setTorHelp(false);
    setBusy(name);
    try {
      await work();
    } catch (failure) {
      onFailure(failure);
    }
    setBusy('');
    onChange();
  }
  const showError = (failure: unknown) => setError(failure instanceof Error ? failure.message : String(failure));
  const thenReload = (work: Promise<unknown>) => work.then(reloadWhenIdle);

  const switchNode = (name: string, mode: 'remote' | 'local' | 'custom', address?: string) =>
    attempt(name, async () => {
      await whileSwitchingChainSource(() => setNodeSource(mode, address));
      onClose();
    });

  const runOnPhone = (choice: PhoneChoice) =>
    attempt(
      'phone',
      () => connectPhone(choice).then(onClose),
      (failure) => setError((failure instanceof Error && failure.message) || t('connectionButton.engineStartFailed')),
    );

  const useProfile = ({ id, address, bearer }: ConnectionProfile) =>
    desktop ? switchNode(id, 'custom', address) : attempt(id, () => thenReload(connectService(address, bearer)));

  function pair(text: string): void {
    setScanning(false);
    const link = parsePairingLink(text);
    if (!link) {
      setError(t('connectionButton.notPairingCode'));
      return;
    }
    void attempt('add', async () => {
      const url = await connectService(text);
      walletdProfiles.save(t('connectionButton.defaultPairedName'), url, link.accessToken);
      await reloadWhenIdle();
    });
  }

  /** What stands beside an option. */
  const tag = (name: string, active: boolean, working: string) => {
    if (busy === name) return working;
    return t(active ? 'connectionButton.connected' : 'connectionButton.use');
  };
  const checking = t('connectionButton.checking');
  const connecting = t('connectionButton.connecting');
  const restarting = desktop && busy && <RestartingEngine />;
  const active = matchedProfile(facts);

  return (
    <Dialog
      title={t(desktop ? 'connectionButton.chainSource' : 'connectionButton.chooseService')}
      onClose={() => !busy && onClose()}
      keys={
        <Button disabled={busy !== ''} onClick={onClose}>
          {t('connectionButton.close')}
        </Button>
      }
    >
      <p className="label">{label}</p>
      <p className="note">{t(desktop ? 'connectionButton.introDesktop' : 'connectionButton.introMobile')}</p>
      <Rows>
        {embeddedAvailable() && (
          <RunOnPhoneOption
            active={onPhone}
            busy={busy !== ''}
            starting={busy === 'phone'}
            tag={t(busy === 'phone' ? 'connectionButton.starting' : onPhone ? 'connectionButton.on' : 'connectionButton.use')}
            onStart={(choice) => void runOnPhone(choice)}
          />
        )}
        {settings.walletService && (
          <ConnectionOption
            title={t('connectionButton.publicService')}
            text={t(desktop ? 'connectionButton.publicDescDesktop' : 'connectionButton.publicDescMobile')}
            tag={tag('hosted', isPublic && !onPhone, checking)}
            active={isPublic && !onPhone}
            disabled={busy !== ''}
            onClick={() => void attempt('hosted', () => thenReload(desktop ? connectFar(settings.walletService) : connectService('')))}
          />
        )}
        {desktop && (
          <ConnectionOption
            title={t('connectionButton.thisComputerPublic')}
            text={t('connectionButton.thisComputerPublicDesc')}
            tag={tag('remote', config?.mode === 'remote' && isOwnHost, '')}
            active={config?.mode === 'remote' && isOwnHost}
            disabled={busy !== ''}
            onClick={() => void switchNode('remote', 'remote')}
          />
        )}
        {settings.onionService && (
          <ConnectionOption
            title={t('connectionButton.overTor')}
            text={t(isPhoneApp() ? 'connectionButton.torDescMobile' : 'connectionButton.torDescDesktop')}
            tag={tag('tor', onion, connecting)}
            active={onion}
            disabled={busy !== ''}
            onClick={() => void attempt('tor', () => thenReload(connectFar(settings.onionService)), () => setTorHelp(true))}
          />
        )}
        {desktop && config?.node_running && (
          <ConnectionOption
            title={t('connectionButton.thisComputerOwn')}
            text={t('connectionButton.managedHere', { port: LOCAL_NODE_RPC_ADDR })}
            tag={tag('local', config.mode === 'local' && isOwnHost, '')}
            active={config.mode === 'local' && isOwnHost}
            disabled={busy !== ''}
            onClick={() => void switchNode('local', 'local')}
          />
        )}
        {profiles.map((profile) => (
          <div key={profile.id}>
            <ConnectionOption
              title={profile.name}
              text={profile.address}
              tag={tag(profile.id, profile === active, desktop ? '' : checking)}
              active={profile === active}
              disabled={busy !== ''}
              onClick={() => void useProfile(profile)}
            />
            {profile !== active && (
              <LinkButton
                disabled={busy !== ''}
                onClick={() => {
                  store.remove(profile.id);
                  onChange();
                }}
              >
                {t('connectionButton.removeAria', { name: profile.name })}
              </LinkButton>
            )}
          </div>
        ))}
      </Rows>
      {restarting}
      <AddOwn
        busy={busy === 'add'}
        disabled={busy !== ''}
        onScan={() => setScanning(true)}
        onAdd={(name, address, token) =>
          attempt('add', async () => {
            if (desktop) {
              const { node_addr } = await whileSwitchingChainSource(() => setNodeSource('custom', address));
              nodeProfiles.save(name, node_addr);
              onClose();
              return;
            }
            const url = await connectService(address, token);
            const host = address.replace(/^[a-z+]+:\/\//i, '').split(/[/?#]/)[0];
            walletdProfiles.save(host || t('connectionButton.labelMyWalletd'), url, token);
            await reloadWhenIdle();
          })
        }
      />
      {torHelp && <OrbotHelp />}
      {error && <ErrorText>{error}</ErrorText>}
      {scanning && (
        <Suspense>
          <QrScanner onResult={pair} onClose={() => setScanning(false)} />
        </Suspense>
      )}
    </Dialog>
  );
}

/** The host starts its wallet service anew when the node changes. */
function RestartingEngine() {
  const t = useT();
  const [stage, setStage] = useState({ loading: false, seconds: 0 });
  useEffect(() => {
    const start = clock.pageNow();
    const ended = new AbortController();
    const look = async () => {
      const loading = await callHost('walletd_status').then(
        ({ starting }) => starting === true,
        () => false,
      );
      if (!ended.signal.aborted) setStage({ loading, seconds: Math.floor((clock.pageNow() - start) / 1_000) });
    };
    void look();
    void every(1_000, look, ended.signal);
    return () => ended.abort();
  }, []);
  return (
    <p className="note" role="status">
      {stage.loading
        ? t('connectionButton.stageLoadingScan')
        : t('connectionButton.stageRestarting', { s: stage.seconds })}
    </p>
  );
}

interface AddOwnProps {
  busy: boolean;
  disabled: boolean;
  onScan: () => void;
  onAdd: (name: string, address: string, token: string) => Promise<void>;
}

function AddOwn({ busy, disabled, onScan, onAdd }: AddOwnProps) {
  const t = useT();
  const desktop = isDesktop();
  const [open, setOpen] = useState(desktop);
  const [name, setName] = useState('');
  const [address, setAddress] = useState('');
  const [token, setToken] = useState('');
  function submit(event: FormEvent): void {
    event.preventDefault();
    if (address.trim()) void onAdd(name, address.trim(), token.trim());
  }
  return (
    <div>
      {!desktop && (
        <ConnectionOption
          title={t('connectionButton.addOwnWalletd')}
          text={t('connectionButton.addOwnDesc')}
          tag={undefined}
          open={open}
          disabled={disabled}
          onClick={() => setOpen(!open)}
        />
      )}
      {open && (
        <form className="row-body" onSubmit={submit}>
          {!desktop && (
            <Button disabled={disabled} onClick={onScan}>
              {t('connectionButton.scanPairing')}
            </Button>
          )}
          {desktop && (
            <TextField
              label={t('connectionButton.addNode')}
              placeholder={t('connectionButton.namePlaceholder')}
              value={name}
              onChange={setName}
            />
          )}
          <TextField
            label={t(desktop ? 'connectionButton.chainSource' : 'connectionButton.walletService')}
            placeholder={desktop ? NODE_ADDR_PLACEHOLDER : 'https://wallet.example'}
            code
            value={address}
            onChange={setAddress}
          />
          {!desktop && accessTokenFieldShown() && (
            <TextField label={t('connectionButton.accessToken')} code value={token} onChange={setToken} />
          )}
          <Button type="submit" kind="primary" busy={busy} disabled={disabled || !address.trim()}>
            {t(busy ? 'connectionButton.checking' : 'connectionButton.saveConnect')}
          </Button>
        </form>
      )}
    </div>
  );
}
