// Android lets sleeping apps work only now and then, unless the user makes an exception. Whether to ask for that.
import { cachedStatus } from '../connection/statusCache';
import { activeWalletToken } from '../connection/walletTokens';
import { getBackupPending } from '../custody/backupPending';
import { phonePlugin } from '../platform/phoneShell';
import { platformKind } from '../platform/platformKind';
import { getStored, storeOrRemove } from '../platform/storage';
import { embeddedChosen } from '../connection/phoneServiceSettings';

const NEVER = 'background_permission_never';

/** The shell can open the screen where the user decides. */
export function backgroundPromptSupported(): boolean {
  return platformKind() === 'android' && typeof phonePlugin('BatteryOptimisation')?.openSettings === 'function';
}

/**
 * Only when the wallet service runs on this phone. To be asked when the app starts: whoever has only just made a wallet
 * is not met by this question, but sees the balance first.
 */
export async function shouldAskBackgroundPermission(): Promise<boolean> {
  const isAtHome = cachedStatus() !== undefined && !getBackupPending(activeWalletToken() ?? 'default');
  return embeddedChosen() && isAtHome && getStored(NEVER) !== '1';
}

/** False when this phone has no such screen. */
export async function openBatteryOptimisationSettings(): Promise<boolean> {
  await neverAskBackgroundPermission(true); // the user has answered
  return phonePlugin('BatteryOptimisation')
    .openSettings()
    .then(
      ({ opened }) => opened,
      () => false,
    );
}

export async function neverAskBackgroundPermission(never: boolean): Promise<void> {
  storeOrRemove(NEVER, never && '1');
}
