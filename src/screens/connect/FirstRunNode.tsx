// On a desktop that has never been told how to connect.
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { markNodeChoiceMade } from '../../connection/nodeChoice';
import '../../i18n/en/app-send';
import '../../i18n/en/screens';
import { type MessageKey, useT } from '../../i18n/translate';
import { RichText } from '../../i18n/RichText';
import { clock } from '../../platform/clock';
import { LOCAL_NODE_RPC_ADDR } from '../../platform/ports';
import { settings } from '../../platform/settings';
import { changeService, type ServiceChoice } from '../../stores/changeService';
import { Button } from '../../ui/Button';
import { ErrorText, TextField } from '../../ui/Field';
import { Gate } from '../../ui/Gate';
import { LanguageButton } from '../../ui/LanguagePicker';
import { LinkButton } from '../../ui/LinkButton';
import { RadioRows } from '../../ui/RadioRows';
import { screenExists } from '../../ui/route';
import { OrbotHelp } from './OrbotHelp';

/** After this long the wallet can be opened without waiting. */
export const STILL_CONNECTING_MS = 12_000;

/**
 * What the user can pick on this screen; `choiceOf` translates it into what `changeService`
 * understands.
 */
type Way = 'remote' | 'hosted' | 'tor' | 'custom';

/**
 * The key order is the order of the rows on screen. `exists` is worked out once, when the module
 * loads, and hides the hosted and Tor ways if no address is set for them. 'remote' has to stay
 * available because it is selected at the start.
 */
const WAYS: Record<Way, { text: MessageKey; exists: boolean }> = {
  remote: { text: 'firstRunNode.optRemote', exists: true },
  hosted: { text: 'firstRunNode.optHosted', exists: settings.walletService !== '' },
  tor: { text: 'firstRunNode.optTor', exists: settings.onionService !== '' },
  custom: { text: 'firstRunNode.optCustom', exists: true },
};

/**
 * 'remote' and 'custom' both keep the wallet service on this computer and differ only in its node,
 * while 'hosted' and 'tor' use a service elsewhere. The address counts for 'custom' alone, so text
 * left over from an earlier pick does no harm.
 */
function choiceOf(way: Way, address: string): ServiceChoice {
  if (way === 'remote') return { to: 'computer', node: 'remote' };
  if (way === 'custom') return { to: 'computer', node: 'custom', address };
  return { to: way === 'tor' ? 'tor' : 'public' };
}

export function FirstRunNode({ onDone }: { onDone: () => void }) {
  const t = useT();
  const [way, setWay] = useState<Way>('remote');
  const [address, setAddress] = useState('');
  // One object, so that each attempt and each outcome replaces all flags together and no old error
  // or Tor help is left standing.
  const [state, setState] = useState({ busy: false, slow: false, error: '', torHelp: false });
  /** The user goes on, perhaps without waiting. */
  const finished = useRef(new AbortController());

  // Reached from a successful `submit` and from the link that goes on without waiting. The aborted
  // signal doubles as the mark that it has run, so `onDone` is called at most once even if the
  // connection succeeds after the link was pressed.
  function finish(): void {
    if (finished.current.signal.aborted) return;
    finished.current.abort();
    markNodeChoiceMade();
    onDone();
  }

  // Each attempt gets its own timer. The cleanup aborts it when `busy` ends or the screen goes
  // away.
  useEffect(() => {
    if (!state.busy) return undefined;
    const ended = new AbortController();
    void clock.sleep(STILL_CONNECTING_MS, ended.signal).then(() => {
      // The check keeps a sleep that ends after its attempt from showing the slow notice beside a
      // result. Updating from `now` leaves the other flags as they are.
      if (!ended.signal.aborted) setState((now) => ({ ...now, slow: true }));
    });
    return () => ended.abort();
  }, [state.busy]);

  async function submit(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const idle = { busy: false, slow: false, error: '', torHelp: false };
    // An address of blanks alone is refused here, before anything is tried.
    if (way === 'custom' && !address.trim()) {
      setState({ ...idle, error: t('firstRunNode.errEnterAddress') });
      return;
    }
    setState({ ...idle, busy: true });
    try {
      // No reload is wanted, as `finish` moves the app on from this screen. The signal tells the
      // change that the user has already gone on.
      await changeService(choiceOf(way, address.trim()), { signal: finished.current.signal, reload: false });
      finish();
    } catch (error) {
      // Once the user has gone on, a late failure has no screen left to appear on. Before that, a
      // failed Tor attempt shows the Orbot help in place of the error's own message.
      if (finished.current.signal.aborted) return;
      setState(way === 'tor' ? { ...idle, torHelp: true } : { ...idle, error: (error as Error).message });
    }
  }

  // Only the ways that exist become rows. The label's key and the diagnostic name both come from
  // the same `Way`, for example first-run-tor.
  const options = (Object.keys(WAYS) as Way[])
    .filter((one) => WAYS[one].exists)
    .map((one) => ({ value: one, text: <RichText of={WAYS[one].text} />, diag: `first-run-${one}` }));
  return (
    <Gate>
      <LanguageButton compact />
      <form className="stack" data-diag="first-run-node" onSubmit={(event) => void submit(event)}>
        <header className="stack stack-close">
          <h1 className="title">{t('firstRunNode.title')}</h1>
          <p className="note">{t('firstRunNode.intro')}</p>
        </header>
        <RadioRows label={t('firstRunNode.title')} options={options} value={way} onChange={setWay} disabled={state.busy} />
        {way === 'custom' && (
          <TextField
            label={t('nodeSourceSetting.sourceCustom')}
            placeholder={LOCAL_NODE_RPC_ADDR}
            code
            disabled={state.busy}
            value={address}
            onChange={setAddress}
          />
        )}
        {/* What comes and goes stands below it. */}
        <Button type="submit" kind="primary" busy={state.busy} data-diag="first-run-continue">
          {t(state.busy ? 'firstRunNode.connecting' : 'firstRunNode.continue')}
        </Button>
        {state.error && <ErrorText>{state.error}</ErrorText>}
        {state.torHelp && <OrbotHelp />}
        {state.slow && (
          <div className="stack stack-close" role="status">
            <p className="note">{t('firstRunNode.stillConnecting')}</p>
            <div>
              <LinkButton onClick={finish}>{t('firstRunNode.continueWithout')}</LinkButton>
            </div>
            <p className="note">{t('firstRunNode.opensNow')}</p>
          </div>
        )}
        {way === 'remote' && !state.busy && screenExists('/node') && <p className="note">{t('firstRunNode.managedLater')}</p>}
        <p className="note">{t('firstRunNode.changeLater')}</p>
      </form>
    </Gate>
  );
}
