// What links a fingerprint to the app lock: a mark here, and the PIN or passphrase in the phone's credential store.
import { phonePlugin } from '../platform/phoneShell';
import { isPhoneApp } from '../platform/platformKind';
import { getStored, removeStored, setStored } from '../platform/storage';

const ENABLED = 'biometric_unlock_enabled';
const USER = 'applock';
/** Names this app's entry in the phone's credential store. */
const SERVER = 'vesh-wallet.applock';

export function biometricUnlockEnabled(): boolean {
  return getStored(ENABLED) === '1';
}

export async function linkSecret(secret: string): Promise<void> {
  await phonePlugin('Biometric').setCredentials({ username: USER, password: secret, server: SERVER });
  setStored(ENABLED, '1');
}

export async function linkedSecret(): Promise<string> {
  return (await phonePlugin('Biometric').getCredentials({ server: SERVER })).password ?? '';
}

/** Ends with the lock, too. */
export async function disableBiometricUnlock(): Promise<void> {
  removeStored(ENABLED);
  if (!isPhoneApp()) return;
  // Without the mark above nobody reads it any more.
  await phonePlugin('Biometric').deleteCredentials({ server: SERVER }).catch(() => {});
}
