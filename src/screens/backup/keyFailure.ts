import { SEED_REQUIRED } from '../../custody/deviceSeeds';
import '../../i18n/en/app-settings';
import { friendlyError } from '../../i18n/serverErrors';
import { t } from '../../i18n/translate';

/** Why something that needs the wallet's key did not work. */
export function keyFailure(failure: unknown): string {
  const isMissing = failure instanceof Error && failure.message === SEED_REQUIRED;
  return isMissing ? t('watchOnAnotherDevice.noKey') : friendlyError(failure);
}
