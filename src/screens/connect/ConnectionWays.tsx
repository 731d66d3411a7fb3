// Where a wallet can get its chain from, for the phone's first start and for the settings.
import { type FormEvent, useState } from 'react';
import { embeddedAvailable } from '../../connection/phoneServiceSettings';
import { serviceInUse } from '../../connection/serviceInUse';
import '../../i18n/en/screens';
import { friendlyError } from '../../i18n/serverErrors';
import { useT } from '../../i18n/translate';
import { settings } from '../../platform/settings';
import { accessTokenFieldShown } from '../../stores/accessTokenField';
import { type ChangeLimit, changeService, type ServiceChoice } from '../../stores/changeService';
import { Button } from '../../ui/Button';
import { ErrorText, TextField } from '../../ui/Field';
import { Rows } from '../../ui/Rows';
import { ConnectionOption } from './ConnectionOption';
import { OrbotHelp } from './OrbotHelp';
import { RunInBrowserOption } from './RunInBrowserOption';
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
  /** What the user's own service is called in the list of services. */
  nameOf: (address: string) => string;
  limit?: ChangeLimit;
  /** Connected, where nothing is open yet. Elsewhere the page is loaded again. */
  onDone?: () => void;
}

type Way = ServiceChoice['to'];

export function ConnectionWays({ texts, nameOf, limit, onDone }: ConnectionWaysProps) {
  const t = useT();
  const [running, setRunning] = useState<Way>();
  const [error, setError] = useState('');
  const [torHelp, setTorHelp] = useState(false);
  const [ownOpen, setOwnOpen] = useState(false);
  const busy = running !== undefined;
  const inUse = onDone ? undefined : serviceInUse();

  async function go(choice: ServiceChoice): Promise<void> {
    setError('');
    setTorHelp(false);
    setRunning(choice.to);
    try {
      if (await changeService(choice, { limit, reload: !onDone })) onDone?.();
      else setRunning(undefined);
    } catch (failure) {
      const isMute = choice.to === 'phone' && !(failure instanceof Error && failure.message);
      if (choice.to === 'tor') setTorHelp(true);
      else setError(isMute ? t('firstRunConnect.errEngine') : friendlyError(failure));
      setRunning(undefined);
    }
  }

  const tagOf = (way: Way, idle = texts.use) => {
    if (running === way) return texts.connecting;
    return inUse === way ? texts.on : idle;
  };
  const optionOf = (way: Way, idle?: string) => ({ tag: tagOf(way, idle), active: inUse && inUse === way, disabled: busy });

  return (
    <>
      <Rows>
        {embeddedAvailable() && (
          <RunOnPhoneOption
            startsAtOnce={onDone !== undefined}
            tag={tagOf('phone', texts.phone)}
            active={inUse && inUse === 'phone'}
            busy={busy}
            starting={running === 'phone'}
            onStart={(choice) => void go({ to: 'phone', ...choice })}
          />
        )}
        <RunInBrowserOption busy={busy} onStart={() => void go({ to: 'browser' })} />
        {settings.walletService && (
          <ConnectionOption
            {...optionOf('public')}
            title={texts.publicTitle}
            text={texts.publicHint}
            onClick={() => void go({ to: 'public' })}
          />
        )}
        {settings.onionService && (
          <ConnectionOption
            {...optionOf('tor')}
            title={texts.torTitle}
            text={texts.torHint}
            onClick={() => void go({ to: 'tor' })}
          />
        )}
        <div>
          <ConnectionOption
            {...optionOf('own', '')}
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
              busy={running === 'own'}
              disabled={busy}
              onError={setError}
              onConnect={(address, accessToken) => void go({ to: 'own', address, accessToken, saveAs: nameOf(address) })}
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
