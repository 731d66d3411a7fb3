// The wallet service no longer knows the wallet, and this device has lost its key: browsers clear what they store.
import Check from 'lucide-react/icons/check';
import { type FormEvent, useState } from 'react';
import { cachedStatus } from '../../connection/statusCache';
import { earliestBirthday } from '../../custody/birthdays';
import '../../i18n/en/app-wallet';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { reloadWhenIdle } from '../../stores/engineBusy';
import { addWatchOnlyWallet } from '../../stores/watchOnly';
import { Address } from '../../ui/Address';
import { BackButton } from '../../ui/BackButton';
import { Button } from '../../ui/Button';
import { ErrorText, Hint } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { takeFocus } from '../../ui/takeFocus';
import { useTask } from '../../ui/useTask';
import { reconnectWallet } from './reconnectWallet';
import { SeedTextArea, typedSeed } from '../../ui/SeedTextArea';
import { StartDate, StartHeight } from './StartOfScan';
import { SyncDestination } from '../connect/SyncDestination';
import { readViewKeyText } from './WatchWallet';

interface RecoverWalletProps {
  onRecovered: () => void;
  /** The user wants another wallet. */
  onStartOver: () => void;
}

export function RecoverWallet({ onRecovered, onStartOver }: RecoverWalletProps) {
  const t = useT();
  const [text, setText] = useState('');
  const [start, setStart] = useState({ date: '', height: '' });
  const [watching, setWatching] = useState(false);
  const { busy, error, run, refuse } = useTask();
  const address = cachedStatus()?.address;

  function submit(event: FormEvent): void {
    event.preventDefault();
    void run(() => reconnectWallet(typedSeed(text), start).then(onRecovered));
  }
  function watch(): void {
    refuse('');
    setWatching(true);
  }

  if (watching) return <WatchInstead onBack={() => setWatching(false)} />;
  return (
    <main className="page narrow">
      <h1 className="title">{t('recoverWallet.title')}</h1>
      <Notice icon={Check}>
        <RichText of="recoverWallet.nothingLost" />
      </Notice>
      <SyncDestination />
      {address && (
        <div className="stack stack-close">
          <p className="label">{t('recoverWallet.addressLabel')}</p>
          <Address>{address}</Address>
        </div>
      )}
      <form className="stack" onSubmit={submit}>
        <SeedTextArea
          label={t('recoverWallet.seedLabel')}
          placeholder={t('recoverWallet.seedPlaceholder')}
          value={text}
          onChange={setText}
          hint={<Hint>{t('recoverWallet.checkedLocally')}</Hint>}
        />
        {earliestBirthday(address) === 0 && (
          <details>
            <summary>{t('recoverWallet.knowWhen')}</summary>
            <StartDate start={start} onChange={setStart} label={t('recoverWallet.createdAround')} />
            <StartHeight
              start={start}
              onChange={setStart}
              label={t('recoverWallet.exactHeight')}
              placeholder={t('recoverWallet.heightPlaceholder')}
              hint={t('recoverWallet.wholeChain')}
            />
          </details>
        )}
        {error && <ErrorText>{error}</ErrorText>}
        <Button type="submit" kind="primary" busy={busy} disabled={!text.trim()}>
          {t(busy ? 'recoverWallet.reconnecting' : 'recoverWallet.reconnect')}
        </Button>
      </form>
      <div>
        <LinkButton disabled={busy} onClick={watch}>
          {t('recoverWallet.justWatch')}
        </LinkButton>
      </div>
      <p className="note">{t('recoverWallet.homeScreen')}</p>
      <div>
        <LinkButton disabled={busy} onClick={onStartOver}>
          {t('recoverWallet.notYours')}
        </LinkButton>
      </div>
    </main>
  );
}

function WatchInstead({ onBack }: { onBack: () => void }) {
  const t = useT();
  const [text, setText] = useState('');
  const { busy, error, run, refuse } = useTask();

  function submit(event: FormEvent): void {
    event.preventDefault();
    const found = readViewKeyText(text);
    if (found) void run(() => addWatchOnlyWallet(found.key, found.birthday).then(reloadWhenIdle));
    else refuse(t('recoverWallet.errNotViewKey'));
  }
  return (
    <main className="page narrow">
      <h1 className="title" ref={takeFocus}>
        {t('recoverWallet.watchTitle')}
      </h1>
      <p className="quiet">{t('recoverWallet.watchIntro')}</p>
      <form className="stack" onSubmit={submit}>
        <SeedTextArea
          label={t('recoverWallet.viewKeyLabel')}
          placeholder={t('recoverWallet.viewKeyPlaceholder')}
          value={text}
          onChange={setText}
        />
        {error && <ErrorText>{error}</ErrorText>}
        <Button type="submit" kind="primary" busy={busy} disabled={!text.trim()}>
          {t(busy ? 'recoverWallet.connecting' : 'recoverWallet.watchIt')}
        </Button>
        <BackButton disabled={busy} onClick={onBack}>
          {t('recoverWallet.back')}
        </BackButton>
      </form>
    </main>
  );
}
