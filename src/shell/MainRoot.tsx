// The top of the screen tree: what comes before the app, and then the app.
import { startTransition, Suspense, useEffect, useState, useSyncExternalStore } from 'react';
import { watchAutoLock } from '../custody/autoLock';
import { appLockEnabled, appLockUnlocked, lockAppLock } from '../custody/vault';
import { isDesktop } from '../platform/platformKind';
import type { PendingWatch } from '../stores/links';
import { onPairingQuestion, pairingQuestion } from '../stores/pairedWallet';
import { changePhoneService } from '../stores/phoneService';
import { embeddedChainFilesUrl, embeddedChosen, setEmbeddedFastSync } from '../connection/phoneServiceSettings';
import { extra, later } from '../ui/later';
import { AppRoutes } from './AppRoutes';
import { BootLoader } from './BootLoader';
import { gateStep } from './gateModel';

export const AppLockScreen = later(async () => (await import('../screens/lock/AppLockScreen')).AppLockScreen);
export const DesktopLockScreen = later(async () => (await import('../screens/lock/DesktopLockScreen')).DesktopLockScreen);
export const FirstRunNode = later(async () => (await import('../screens/connect/FirstRunNode')).FirstRunNode);
export const FirstRunConnect = later(async () => (await import('../screens/connect/FirstRunConnect')).FirstRunConnect);

const ConfirmWatch = later(async () => (await import('./ConfirmWatch')).ConfirmWatch, { ahead: false });
const ConfirmPairing = later(async () => (await import('./ConfirmPairing')).ConfirmPairing, { ahead: false });
const WhatsNew = extra(async () => (await import('./WhatsNew')).WhatsNew);

/** As the boot found them. */
export interface MainRootProps {
  locked: boolean;
  askNode: boolean;
  whatsNew: boolean;
  pendingWatch: PendingWatch | undefined;
}

export function MainRoot({ locked, askNode, whatsNew, pendingWatch }: MainRootProps) {
  const [appUnlocked, setAppUnlocked] = useState(() => !appLockEnabled() || appLockUnlocked());
  const [vaultOpen, setVaultOpen] = useState(!locked);
  const [nodeDone, setNodeDone] = useState(!askNode);
  const [pending, setPending] = useState(pendingWatch);
  const answerPairing = useSyncExternalStore(onPairingQuestion, pairingQuestion);
  const [showWhatsNew, setShowWhatsNew] = useState(whatsNew);

  useEffect(() => {
    const lock = () => setAppUnlocked(false);
    // A lock set up or changed in another tab shuts this one too. One that was turned off there is off here.
    const otherTab = ({ key }: StorageEvent) => {
      if (key !== 'app_lock_v2') return;
      lockAppLock();
      setAppUnlocked(!appLockEnabled());
    };
    const stopWatching = watchAutoLock(lock);
    window.addEventListener('storage', otherTab);
    return () => {
      stopWatching();
      window.removeEventListener('storage', otherTab);
    };
  }, []);

  const step = gateStep({
    appLocked: appLockEnabled() && !appUnlocked,
    vaultLocked: !vaultOpen,
    askNode: !nodeDone,
    watchPending: pending !== undefined,
  });
  return (
    <Suspense fallback={<BootLoader />}>
      {/* The wallet is drawn in small steps: the page answers meanwhile. */}
      {step === 'appLock' && <AppLockScreen onUnlocked={() => startTransition(() => setAppUnlocked(true))} />}
      {step === 'vault' && <DesktopLockScreen onUnlocked={() => startTransition(() => setVaultOpen(true))} />}
      {step === 'firstRun' && isDesktop() && <FirstRunNode onDone={() => setNodeDone(true)} />}
      {step === 'firstRun' && !isDesktop() && <FirstRunConnect onDone={() => setNodeDone(true)} />}
      {step === 'confirmWatch' && <ConfirmWatch pending={pending!} onDone={() => setPending(undefined)} />}
      {step === 'app' && <AppRoutes />}
      {(step === 'app' || step === 'firstRun') && answerPairing && (
        <Suspense>
          <ConfirmPairing onAnswer={answerPairing} />
        </Suspense>
      )}
      {step === 'app' && showWhatsNew && (
        <Suspense>
          <WhatsNew onClose={() => setShowWhatsNew(false)} onDisableFastSync={disableFastSync} />
        </Suspense>
      )}
    </Suspense>
  );
}

/** The phone's own wallet service starts anew without it. */
async function disableFastSync(): Promise<void> {
  if (embeddedChosen()) await changePhoneService({ fastSync: { on: false, url: embeddedChainFilesUrl() } });
  else setEmbeddedFastSync(false);
}
