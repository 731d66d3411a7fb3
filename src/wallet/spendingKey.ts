// The key of the wallet that pays: the one on this device, or the one that the user types once.
import { activeWalletToken } from '../connection/walletTokens';
import { rememberWalletAccount } from '../custody/accounts';
import { isSeedText, resolveDeviceSeed, resolveKeyForAddress, SeedRequiredError, storeFoundKey } from '../custody/deviceSeeds';
import { appLockShut } from '../custody/vault';
import '../i18n/en/app-send';
import '../i18n/en/start';
import { friendlyError } from '../i18n/serverErrors';
import { type MessageKey, t } from '../i18n/translate';
import type { Network } from '../ledger/keys';

export interface Payer {
  token: string;
  address: string;
  network: Network;
}

export class WalletChangedError extends Error {
  override readonly name = 'WalletChangedError';

  constructor() {
    super(t('send.walletChanged'));
  }
}

/** Another tab may choose another wallet at any time. */
export function checkWallet({ token }: Payer): void {
  if (activeWalletToken() !== token) throw new WalletChangedError();
}

/** The device has no key for the wallet, and what was typed is none. */
export class LockedError extends Error {}

/** `says`: to somebody who typed none, and to somebody who typed another wallet's. */
export async function spendingKey(payer: Payer, typedSeed: string, says: { needed: MessageKey; wrong: MessageKey }): Promise<string> {
  checkWallet(payer);
  const { token, address } = payer;
  try {
    return await resolveDeviceSeed(address);
  } catch (error) {
    if (!(error instanceof SeedRequiredError)) throw error;
  }
  if (!isSeedText(typedSeed)) throw new LockedError(t(appLockShut() ? 'fingerprint.unlock' : says.needed));
  const key = await resolveKeyForAddress(typedSeed, address).catch((error: unknown) => {
    throw new LockedError(friendlyError(error)); // a word is wrong
  });
  if (!key) throw new LockedError(t(says.wrong));
  await rememberWalletAccount(token, typedSeed, key);
  await storeFoundKey(key.keyHex, token);
  return key.keyHex;
}
