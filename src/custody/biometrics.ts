// Unlocking by fingerprint or face: the phone keeps the PIN or passphrase, and gives it back to whoever it recognises.
import '../i18n/en/additions';
import '../i18n/en/screens';
import { t } from '../i18n/translate';
import { phonePlugin } from '../platform/phoneShell';
import { isPhoneApp } from '../platform/platformKind';
import { getStored, removeStored, setStored } from '../platform/storage';
import { unlockAppLock } from './vault';

const ENABLED = 'biometric_unlock_enabled';
const USER = 'applock';
/** Names this app's entry in the phone's credential store. */
const SERVER = 'vesh-wallet.applock';

export async function biometricAvailable(): Promise<boolean> {
  if (!isPhoneApp()) return false;
  try {
    return (await phonePlugin('Biometric').isAvailable()).isAvailable;
  } catch {
    return false;
  }
}

export function biometricUnlockEnabled(): boolean {
  return getStored(ENABLED) === '1';
}

/** True when linked. The secret must open the vault first. */
export async function enableBiometricUnlock(secret: string): Promise<boolean> {
  if (!(await biometricAvailable()) || !(await unlockAppLock(secret))) return false;
  if (!(await isRecognised(t('fingerprint.linkTitle'), t('fingerprint.link')))) return false;
  await phonePlugin('Biometric').setCredentials({ username: USER, password: secret, server: SERVER });
  setStored(ENABLED, '1');
  return true;
}

export async function disableBiometricUnlock(): Promise<void> {
  removeStored(ENABLED);
  if (!isPhoneApp()) return;
  // Without the mark above nobody reads it any more.
  await phonePlugin('Biometric').deleteCredentials({ server: SERVER }).catch(() => {});
}

export async function biometricUnlock(): Promise<boolean> {
  if (!biometricUnlockEnabled() || !(await biometricAvailable())) return false;
  if (!(await isRecognised(t('appLockScreen.title'), t('fingerprint.unlock')))) return false;
  try {
    const { password } = await phonePlugin('Biometric').getCredentials({ server: SERVER });
    return Boolean(password) && (await unlockAppLock(password));
  } catch {
    return false; // the PIN or passphrase keeps working
  }
}

async function isRecognised(title: string, description: string): Promise<boolean> {
  try {
    await phonePlugin('Biometric').verifyIdentity({ title, subtitle: t('fingerprint.confirm'), description });
    return true;
  } catch {
    return false;
  }
}
