import { findSeedForAddress, getDeviceSeed, networkOfAddress, resolveKeyForAddress, seedMatchesAddress } from '../custody/deviceSeeds';
import '../i18n/en/additions';
import { friendlyError } from '../i18n/serverErrors';
import { t } from '../i18n/translate';
import { addressOfViewKey, loadViewKey } from '../stores/watchOnly';

/**
 * Whether an address that the wallet service names for the current wallet is this device's. Of a wallet whose keys are
 * elsewhere only the service knows. Fails when the keys here can't be read.
 */
export async function isOwnAddress(address: string): Promise<boolean> {
  const seed = getDeviceSeed();
  if (seed) {
    // Where the first answer is none, the second question gives the reason.
    const owns = (await seedMatchesAddress(seed, address)) ?? (await resolveKeyForAddress(seed, address)) !== undefined;
    return owns || (await findSeedForAddress(address)) !== '';
  }
  const viewKey = loadViewKey();
  return !viewKey || (await addressOfViewKey(viewKey, networkOfAddress(address))) === address;
}

/** Why such an address must not be given to payers; "" when it may. Should it be a stranger's, the stranger would be paid. */
export async function problemWithAddress(address: string): Promise<string> {
  try {
    return (await isOwnAddress(address)) ? '' : t('serviceTrust.foreignAddress');
  } catch (error) {
    return friendlyError(error); // the keys here could not be read: nothing is known of the address
  }
}
