// Shows the recovery phrase again, behind the app lock where there is one.
import { type MouseEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { activeWalletToken } from '../../connection/walletTokens';
import { getWalletAccount, hasDeviceMnemonic } from '../../custody/accounts';
import { isMnemonicSeed, recoverySecretFor } from '../../custody/deviceSeeds';
import { appLockEnabled, appLockKind, unlockAppLock } from '../../custody/vault';
import '../../i18n/en/app-settings';
import '../../i18n/en/app-wallet';
import { useT } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import { Address } from '../../ui/Address';
import { Button } from '../../ui/Button';
import { ErrorText, Hint, TextField } from '../../ui/Field';
import { Rows, SettingsRow } from '../../ui/Rows';
import { useTask } from '../../ui/useTask';
import { Words } from '../../ui/Words';
import { CopyButton } from '../../ui/CopyButton';
import { useHideWithPage } from '../../ui/useHideWithPage';
import { DeviceSeedBackup } from './DeviceSeedBackup';
import { keyFailure } from './keyFailure';

/** `expectedAddress`: of the wallet whose secret is asked for. */
export function RevealSeedCard({ expectedAddress }: { expectedAddress?: string | undefined }) {
  const t = useT();
  const [secret, setSecret] = useState('');
  const [asking, setAsking] = useState(false);
  const { busy, error, run, refuse } = useTask((failure) => keyFailure(failure, 'revealSeedCard.noKey'));
  useHideWithPage(secret, setSecret);
  const isPhrase = secret ? isMnemonicSeed(secret) : isPhraseOfDevice();

  async function reveal(typed: string): Promise<void> {
    if (appLockEnabled() && !(await unlockAppLock(typed))) {
      throw new Error(t(appLockKind() === 'pin' ? 'revealSeedCard.wrongPin' : 'revealSeedCard.wrongPassphrase'));
    }
    setSecret(await recoverySecretFor(expectedAddress));
    setAsking(false);
  }
  /** Opens the gate, or shuts it again. */
  function ask(open: boolean): void {
    refuse('');
    setAsking(open);
  }

  return (
    <div className="stack">
      <h3>{t(isPhrase ? 'revealSeedCard.titlePhrase' : 'revealSeedCard.titleSeed')}</h3>
      {secret ? (
        <Revealed secret={secret} onHide={() => setSecret('')} />
      ) : (
        <>
          <p className="note">{t(isPhrase ? 'revealSeedCard.introPhrase' : 'revealSeedCard.introSeed')}</p>
          {asking ? (
            <Gate busy={busy} error={error} onReveal={(typed) => void run(() => reveal(typed))} onCancel={() => ask(false)} />
          ) : (
            <Button onClick={() => ask(true)}>{t(isPhrase ? 'revealSeedCard.revealPhrase' : 'revealSeedCard.revealSeed')}</Button>
          )}
        </>
      )}
    </div>
  );
}

interface GateProps {
  busy: boolean;
  error: string;
  /** `typed`: what opens the app lock; "" without one. */
  onReveal: (typed: string) => void;
  onCancel: () => void;
}

function Gate({ busy, error, onReveal, onCancel }: GateProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  const isLocked = appLockEnabled();
  const isPin = appLockKind() === 'pin';
  function submit(event: MouseEvent): void {
    event.preventDefault();
    onReveal(typed);
    setTyped(''); // the next try would be typed behind it
  }
  function cancel(): void {
    flushSync(() => setTyped('')); // Firefox offers to keep what stands in fields that go away
    onCancel();
  }
  return (
    <form className="stack">
      {isLocked ? (
        <TextField
          label={t(isPin ? 'revealSeedCard.enterPin' : 'revealSeedCard.enterPassphrase')}
          unsaved
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- it was asked for by the button before
          autoFocus
          pin={isPin}
          value={typed}
          onChange={setTyped}
          error={error}
        />
      ) : (
        <>
          <Hint tone="warn">{t('revealSeedCard.privateWarn')}</Hint>
          {error && <ErrorText>{error}</ErrorText>}
        </>
      )}
      <Button type="submit" kind="primary" busy={busy} disabled={isLocked && !typed} onClick={submit}>
        {t(isLocked ? 'revealSeedCard.reveal' : 'revealSeedCard.privateReveal')}
      </Button>
      <Button disabled={busy} onClick={cancel}>
        {t('revealSeedCard.cancel')}
      </Button>
    </form>
  );
}

function Revealed({ secret, onHide }: { secret: string; onHide: () => void }) {
  const t = useT();
  return (
    <>
      <Hint tone="warn">{t('revealSeedCard.keepPrivate')}</Hint>
      {isMnemonicSeed(secret) ? <Words words={secret.trim().split(/\s+/)} /> : <Address>{secret.trim()}</Address>}
      <div>
        <CopyButton text={secret} labels={[t('revealSeedCard.copy'), t('revealSeedCard.copied')]} />
      </div>
      <Button onClick={onHide}>{t('revealSeedCard.hide')}</Button>
      {/* A desktop has it among its own settings. */}
      {!isDesktop() && (
        <Rows>
          <SettingsRow title={t('seedBackup.alsoFile')}>
            <DeviceSeedBackup aside />
          </SettingsRow>
        </Rows>
      )}
    </>
  );
}

function isPhraseOfDevice(): boolean {
  return hasDeviceMnemonic() && getWalletAccount(activeWalletToken() ?? 'default') !== undefined;
}
