// Unlocking by fingerprint or face: the phone keeps the PIN or passphrase, and gives it back to whoever it recognises.
import '../i18n/en/screens';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { phonePlugin } from '../platform/phoneShell';
import { isPhoneApp } from '../platform/platformKind';
import { biometricUnlockEnabled, linkedSecret, linkSecret } from './fingerprintLink';
import { unlockAppLock } from './vault';

export async function biometricAvailable(): Promise<boolean> {
  if (!isPhoneApp()) return false;
  try {
    return (await phonePlugin('Biometric').isAvailable()).isAvailable;
  } catch {
    return false;
  }
}

/** True when linked. The secret must open the vault first. */
export async function enableBiometricUnlock(secret: string): Promise<boolean> {
  if (!(await biometricAvailable()) || !(await unlockAppLock(secret))) return false;
  if (!(await isRecognised(t('fingerprint.linkTitle'), t('fingerprint.link')))) return false;
  await linkSecret(secret);
  return true;
}

export async function biometricUnlock(): Promise<boolean> {
  if (!biometricUnlockEnabled() || !(await biometricAvailable())) return false;
  if (!(await isRecognised(t('appLockScreen.title'), t('fingerprint.unlock')))) return false;
  try {
    const secret = await linkedSecret();
    return secret !== '' && (await unlockAppLock(secret));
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
