// From where on a wallet is read that comes back to this device.
import '../../i18n/en/app-wallet';
import { t } from '../../i18n/translate';
import { formatFigure } from '../../i18n/language';
import { birthdayFromDate, clampSuggestion } from '../../wallet/birthdays';

/** As typed. */
export interface ScanStart {
  /** Year-month-day. */
  date: string;
  /** Digits; wins over the date. */
  height: string;
}

/** A DAA score; 0 for the whole chain. */
export function birthdayOf(start: ScanStart, tip: number): number {
  const refused = refusedStart(start, tip);
  if (refused) throw new Error(refused);
  return start.height ? Number(start.height) : birthdayFromDate(start.date, tip);
}

/** Above the tip nothing would be found, as if the wallet were empty. Undefined when there is nothing to say. */
export function refusedStart({ height }: ScanStart, tip: number): string | undefined {
  if (clampSuggestion(height, tip) === undefined) return undefined;
  return t('onboard.birthdayAhead', { tip: formatFigure(tip) });
}
