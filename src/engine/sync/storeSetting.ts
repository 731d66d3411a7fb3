import '../../i18n/en/start';
import { t } from '../../i18n/translate';
import { isRefused, removeStored, storeOrRemove } from '../../platform/storage';

/** Fails when the browser would have forgotten by the next start that it is on. */
export function storeSetting(key: string, on: boolean): void {
  storeOrRemove(key, on && '1');
  if (!isRefused(key)) return;
  removeStored(key);
  throw new Error(t('serverError.browserStorage'));
}
