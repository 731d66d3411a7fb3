import { SeedRequiredError } from '../../custody/deviceSeeds';
import '../../i18n/en/app-settings';
import { friendlyError } from '../../i18n/serverErrors';
import { type MessageKey, t } from '../../i18n/translate';

/** Why something that needs the wallet's key did not work. */
export function keyFailure(failure: unknown, noKey: MessageKey = 'watchOnAnotherDevice.noKey'): string {
  return failure instanceof SeedRequiredError ? t(noKey) : friendlyError(failure);
}
