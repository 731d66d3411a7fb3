// Where a wallet can get its chain from, for the phone's first start and for the settings.
import { type FormEvent, useState } from 'react';
import { walletdBearer } from '../../connection/walletdBase';
import '../../i18n/en/screens';
import { friendlyError } from '../../i18n/serverErrors';
import { useT } from '../../i18n/translate';
import { settings } from '../../platform/settings';
import { accessTokenFieldShown } from '../../stores/accessTokenField';
import { embeddedAvailable } from '../../stores/phoneServiceSettings';
import { walletdProfiles } from '../../stores/profiles';
import { Button } from '../../ui/Button';
import { ErrorText, TextField } from '../../ui/Field';
import { Rows } from '../../ui/Rows';
import type { ConnectionWay } from './connectionModel';
import { ConnectionOption } from './ConnectionOption';
import { connectFar, connectPhone, connectService } from './connectTo';
import { OrbotHelp } from './OrbotHelp';
import { RunOnPhoneOption } from './RunOnPhoneOption';

interface WaysTexts extends OwnServiceTexts {
  publicTitle: string;
  publicHint: string;
  torTitle: string;
  torHint: string;
  customHint: string;
  /** Beside a way that is not in use; beside the phone's own service; beside the way in use. */
  use: string;
  phone: string;
  on?: string;
}

interface ConnectionWaysProps {
  texts: WaysTexts;
  /** In use now. */
  active?: ConnectionWay;
  limitMs?: number;
  /** What the user's own service is called in the list of services. */
  nameOf: (address: string) => string;
  /** Connected. */
  onDone: () => void;
}

export function ConnectionWays({ texts, active, limitMs, nameOf, onDone }: ConnectionWaysProps) {
  const t = useT();
  const [running, setRunning] = useState<ConnectionWay>();
  const [error, setError] = useState('');
  const [torHelp, setTorHelp] = useState(false);
  const [ownOpen, setOwnOpen] = useState(false);
  const busy = running !== undefined;

  async function go(way: ConnectionWay, connect: () => Promise<unknown>): Promise<void> {
    setError('');
    setTorHelp(false);
    setRunning(way);
    try {
      await connect();
      onDone();
    } catch (failure) {
      const isMute = way === 'phone' && !(failure instanceof Error && failure.message);
      if (way === 'tor') setTorHelp(true);
      else setError(isMute ? t('firstRunConnect.errEngine') : friendlyError(failure));
      setRunning(undefined);
    }
  }

  async function toOwnService(address: string, token: string): Promise<void> {
    const url = await connectService(address, token, limitMs);
    walletdProfiles.save(nameOf(address), url, walletdBearer());
  }

  const tagOf = (way: ConnectionWay, idle = texts.use) => {
    if (running === way) return texts.connecting;
    return active === way ? texts.on : idle;
  };
  const optionOf = (way: ConnectionWay, idle?: string) => ({ tag: tagOf(way, idle), active: active && active === way, disabled: busy });

  return (
    <>
      <Rows>
        {embeddedAvailable() && (
          <RunOnPhoneOption
            tag={tagOf('phone', texts.phone)}
            active={active && active === 'phone'}
            busy={busy}
            starting={running === 'phone'}
            onStart={(choice) => void go('phone', () => connectPhone(choice, limitMs))}
          />
        )}
        {settings.walletService && (
          <ConnectionOption
            {...optionOf('public')}
            title={texts.publicTitle}
            text={texts.publicHint}
            onClick={() => void go('public', () => connectService('', '', limitMs))}
          />
        )}
        {settings.onionService && (
          <ConnectionOption
            {...optionOf('tor')}
            title={texts.torTitle}
            text={texts.torHint}
            onClick={() => void go('tor', () => connectFar(settings.onionService, limitMs))}
          />
        )}
        <div>
          <ConnectionOption
            {...optionOf('custom', '')}
            title={texts.customTitle}
            text={texts.customHint}
            open={ownOpen}
            onClick={() => {
              setError('');
              setOwnOpen(!ownOpen);
            }}
          />
          {ownOpen && (
            <OwnService
              texts={texts}
              busy={running === 'custom'}
              disabled={busy}
              onError={setError}
              onConnect={(address, token) => void go('custom', () => toOwnService(address, token))}
            />
          )}
        </div>
      </Rows>
      {error && <ErrorText>{error}</ErrorText>}
      {torHelp && <OrbotHelp />}
    </>
  );
}

interface OwnServiceTexts {
  customTitle: string;
  placeholder: string;
  accessToken: string;
  connect: string;
  connecting: string;
  enterAddress: string;
}

interface OwnServiceProps {
  texts: OwnServiceTexts;
  busy: boolean;
  disabled: boolean;
  onError: (error: string) => void;
  onConnect: (address: string, token: string) => void;
}

function OwnService({ texts, busy, disabled, onError, onConnect }: OwnServiceProps) {
  const [address, setAddress] = useState('');
  const [token, setToken] = useState('');
  function submit(event: FormEvent): void {
    event.preventDefault();
    if (address.trim()) onConnect(address.trim(), token.trim());
    else onError(texts.enterAddress);
  }
  return (
    <form className="row-body" onSubmit={submit}>
      <TextField label={texts.customTitle} placeholder={texts.placeholder} code disabled={disabled} value={address} onChange={setAddress} />
      {accessTokenFieldShown() && <TextField label={texts.accessToken} code disabled={disabled} value={token} onChange={setToken} />}
      <Button type="submit" kind="primary" busy={busy} disabled={disabled}>
        {busy ? texts.connecting : texts.connect}
      </Button>
    </form>
  );
}
